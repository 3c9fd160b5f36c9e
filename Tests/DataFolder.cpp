#include "Tests/DataFolder.h"

#include "Runtime/Utilities/File.h"
#include "Tools/ContentBuilder.h"

#include <stdexcept>

DataFolder::DataFolder(std::string_view content) {
    const std::string contentFile = *this / "Content.yaml";
    WriteBufferToNewFile(content.data(), content.size(), contentFile);
    ContentErrors errors;
    ContentFiles sources = ReadContentFiles(contentFile, errors);
    for (auto& [path, source] : ReadContentFiles(SOURCE_FOLDER "/Content", errors).assets)
        if (path.starts_with("Builtin/")) sources.assets.try_emplace(path, std::move(source));
    const std::vector<DataFile> files = BuildContent(sources, errors);
    std::string mistakes;
    for (const std::string& message : errors.GetMessages()) mistakes += message + "\n";
    if (!mistakes.empty()) throw std::runtime_error(mistakes);
    for (const DataFile& file : files) WriteBufferToNewFile(file.bytes.data(), file.bytes.size(), *this / file.name);
}
