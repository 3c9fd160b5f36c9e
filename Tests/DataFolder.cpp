#include "Tests/DataFolder.h"

#include "Runtime/Utilities/File.h"
#include "Tests/SourceFolder.h"
#include "Tools/ContentBuilder.h"

#include <stdexcept>

static void Write(const std::vector<DataFile>& files, const ContentErrors& errors, const DataFolder& folder) {
    std::string mistakes;
    for (const std::string& message : errors.GetMessages()) mistakes += message + "\n";
    if (!mistakes.empty()) throw std::runtime_error(mistakes);
    for (const DataFile& file : files) WriteBufferToNewFile(file.bytes.data(), file.bytes.size(), folder / file.name);
}

DataFolder::DataFolder() {
    ContentErrors errors;
    const ContentFiles sources = ReadContentFiles(GetSourceFolder() + "/Content", errors);
    Write(BuildContent(sources, errors, GameTexts::GetContentNames()), errors, *this);
}

DataFolder::DataFolder(std::string_view content) {
    const std::string contentFile = *this / "Content.yaml";
    WriteBufferToNewFile(content.data(), content.size(), contentFile);
    ContentErrors errors;
    ContentFiles sources = ReadContentFiles(contentFile, errors);
    for (auto& [path, source] : ReadContentFiles(GetSourceFolder() + "/Content", errors).assets)
        if (path.starts_with("Builtin/")) sources.assets.try_emplace(path, std::move(source));
    Write(BuildContent(sources, errors), errors, *this);
}
