#include "Runtime/Web/UnpackedFile.h"

#include "Runtime/Utilities/Path.h"
#include "Runtime/Web/DownloadCache.h"

namespace Nuvak {

bool IsUnpackedFileName(std::string_view name) {
    return !name.empty() && !IsAbsolutePath(name) && name.find("..") == name.npos && name.find('\n') == name.npos &&
           GetFileNamePart(name) != DownloadCacheFolder::kInfoFile &&
           GetFileNamePart(name) != DownloadCacheFolder::kLockFile;
}

} // namespace Nuvak
