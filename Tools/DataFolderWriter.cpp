#include "Tools/DataFolderWriter.h"

#include "Runtime/Loading/SerializedFile.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"

#include <cstdio>
#include <cstring>

namespace Nuvak {

static void RemoveOldFiles(std::span<const DataFile> files, const std::string& folder) {
    const auto removeIfOld = [&](const std::string& name) {
        return std::ranges::count(files, name, &DataFile::name) || std::remove(JoinPath(folder, name).c_str()) == 0;
    };
    for (int i = 0; removeIfOld("sharedassets" + std::to_string(i + 1) + ".assets"); ++i)
        removeIfOld("level" + std::to_string(i));

    // Their path IDs would be those of other pictures by now.
    std::set<std::string> paths;
    ListFolder(folder, paths);
    for (const std::string& path : paths)
        for (int scale = 2; scale <= ScreenManager::kLargestScale; ++scale)
            if (path.ends_with(SerializedFile::GetLargeFormsPath("", scale))) removeIfOld(GetFileNamePart(path));
}

static bool IsThereAlready(const DataFile& file, const std::string& folder) {
    const std::optional<KeptBytes> old = MapFile(JoinPath(folder, file.name));
    return old && old->bytes.size() == file.bytes.size() &&
           std::memcmp(old->bytes.data(), file.bytes.data(), file.bytes.size()) == 0;
}

bool WriteDataFolder(std::span<const DataFile> files, const std::string& folder) {
    std::vector<const DataFile*> changed; // when only scripts have, pictures and sounds stay as they are
    for (const DataFile& file : files)
        if (!IsThereAlready(file, folder)) changed.push_back(&file);

    const std::string waiting = JoinPath(folder, "next.tmp");
    const auto write = [&](const DataFile* file) {
        return !IsDirectory(JoinPath(folder, file->name)) &&
               WriteBufferToNewFile(file->bytes.data(), file->bytes.size(), JoinPath(waiting, file->name));
    };
    const auto moveIn = [&](const DataFile* file) {
        return std::rename(JoinPath(waiting, file->name).c_str(), JoinPath(folder, file->name).c_str()) == 0;
    };
    const bool isWritten =
        MakeDirectoryTree(waiting) && std::ranges::all_of(changed, write) && std::ranges::all_of(changed, moveIn);
    RemovePath(waiting);
    if (isWritten) RemoveOldFiles(files, folder);
    return isWritten;
}

} // namespace Nuvak
