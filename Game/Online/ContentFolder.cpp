#include "Game/Online/ContentFolder.h"

#include "Game/Support/FileModifier.h"
#include "NuvakEngine/Debug.h"
#include "Platform/Folders.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"

#include <filesystem>
#include <map>

/// The same in both directions.
static std::string Recode(std::string bytes, ContentFolder::Form form) {
    if (form == ContentFolder::kInverted)
        for (char& byte : bytes) byte = static_cast<char>(~byte);
    return bytes;
}

/// A kind is an extension: so no track pushes out the list of them.
static void MakeRoomBeside(const std::string& newFile) {
    std::set<std::string> paths;
    ListFolder(GetParentPath(newFile), paths);
    std::multimap<std::filesystem::file_time_type, std::string> files;
    int64_t bytes = 0;
    for (const std::string& path : paths) {
        if (GetExtension(path) != GetExtension(newFile)) continue;
        std::error_code error;
        files.emplace(std::filesystem::last_write_time(path, error), path);
        bytes += GetFileSize(path);
    }
    for (auto file = files.begin(); bytes > ContentFolder::kMostBytes && file != files.end(); ++file) {
        bytes -= GetFileSize(file->second);
        RemovePath(file->second);
    }
}

std::string ContentFolder::GetPath(std::string_view fileName) const {
    return JoinPath(JoinPath(GetDocumentsPath(), "Downloads/" + m_Name), fileName);
}

bool ContentFolder::Has(std::string_view fileName) const { return IsRegularFile(GetPath(fileName)); }
void ContentFolder::Remove(std::string_view fileName) const { RemovePath(GetPath(fileName)); }

std::vector<std::string> ContentFolder::List(std::string_view ending) const {
    std::set<std::string> paths;
    ListFolder(GetPath(""), paths);
    std::vector<std::string> names;
    for (const std::string& path : paths)
        if (path.ends_with(ending)) names.push_back(GetFileNamePart(path));
    return names;
}

std::future<std::string> ContentFolder::Read(std::string_view fileName, Form form) const {
    return std::async(std::launch::async, [path = GetPath(fileName), form] {
        std::string bytes;
        ReadWholeFileToString(bytes, path);
        return Recode(std::move(bytes), form);
    });
}

std::future<void> ContentFolder::Write(std::string_view fileName, const WWW& request, Form form) const {
    return std::async(std::launch::async, [path = GetPath(fileName), request, form] {
        const std::string bytes = Recode(std::string(request.GetText()), form);
        if (!MakeDirectoryTree(GetParentPath(path)) || !WriteBufferToNewFile(bytes.data(), bytes.size(), path))
            return Debug::Log("The download " + path + " couldn't be stored.");
        FileModifier::MarkNoBackup(path);
        MakeRoomBeside(path);
    });
}
