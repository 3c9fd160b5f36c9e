#pragma once

#include "Runtime/Utilities/File.h"

namespace Nuvak {

/// One of the files of a packed download, in memory or in the cache.
struct UnpackedFile {
    std::string name;
    KeptBytes content;
};

/// Whether the name stays inside a folder of the cache, and is none of the cache's own.
bool IsUnpackedFileName(std::string_view name);

} // namespace Nuvak
