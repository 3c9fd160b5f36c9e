#include "Tests/DataFolder.h"

#include "Platform/Folders.h"
#include "Runtime/Utilities/File.h"
#include "Tests/SourceFolder.h"
#include "Tools/ContentBuilder.h"

#include <algorithm>
#include <fstream>
#include <stdexcept>

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

using namespace Nuvak;

/// The tool does nothing when the folder is up to date, and waits when another test has started it already.
static std::string BuildGameData() {
    const std::string tool = GetBundlePath() + "/data", folder = GetBundlePath() + "/Data";
    const std::string content = GetSourceFolder() + "/Content";
    const char* const arguments[] = {tool.c_str(), "build", content.c_str(), folder.c_str(), nullptr};
    pid_t process;
    int status;
    if (posix_spawn(&process, tool.c_str(), nullptr, nullptr, const_cast<char* const*>(arguments), environ) != 0 ||
        waitpid(process, &status, 0) != process || status != 0)
        throw std::runtime_error(tool + " couldn't build the game's content.");
    return folder;
}

DataFolder::DataFolder() {
    static const std::string built = BuildGameData();
    std::set<std::string> files;
    ListFolder(built, files);
    for (const std::string& file : files)
        if (file.ends_with(".2x") || file.ends_with(".3x")) // large, and no test changes them
            std::filesystem::create_symlink(file, GetPath() / std::filesystem::path(file).filename());
        else
            std::filesystem::copy(file, GetPath());
}

static void Borrow(std::initializer_list<std::string_view> texts, ContentFiles& sources, ContentErrors& errors) {
    for (auto& [path, source] : ReadContentFiles(GetSourceFolder() + "/Content", errors).assets)
        if (std::ranges::any_of(texts, [&](std::string_view text) { return path.find(text) != path.npos; }))
            sources.assets.try_emplace(path, std::move(source));
}

DataFolder::DataFolder(std::string_view content, std::initializer_list<std::string_view> borrowed,
                       const std::map<std::string, std::string>& files) {
    const std::string contentFile = *this / "Content.yaml";
    std::ofstream(contentFile) << content;
    ContentErrors errors;
    ContentFiles sources = ReadContentFiles(contentFile, errors);
    for (const auto& [path, bytes] : files) {
        const std::string file = *this / std::filesystem::path(path).filename();
        std::ofstream(file) << bytes;
        sources.assets[path.substr(0, path.rfind('.'))].importedFile = file;
    }
    sources.assets.merge(ReadBuiltinFiles(GetSourceFolder() + "/Content", errors).assets);
    if (borrowed.size() > 0) Borrow(borrowed, sources, errors);
    for (const DataFile& file : BuildContent(sources, errors, {}, ImportCache(GetBundlePath() + "/TestImports")))
        std::ofstream(*this / file.name)
            .write(reinterpret_cast<const char*>(file.bytes.data()), std::ssize(file.bytes));

    std::string mistakes;
    for (const std::string& message : errors.GetMessages()) mistakes += message + "\n";
    if (!mistakes.empty()) throw std::runtime_error(mistakes);
}
