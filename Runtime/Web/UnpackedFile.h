#pragma once

#include <memory>
#include <span>
#include <string>

/// One of the files of a packed download, in memory or mapped from the cache. Its bytes last as long as `owner`.
struct UnpackedFile {
    std::string name;
    std::span<const std::byte> bytes;
    std::shared_ptr<const void> owner;
};

/// Whether the name stays inside a folder of the cache, and is none of the cache's own.
bool IsUnpackedFileName(std::string_view name);
