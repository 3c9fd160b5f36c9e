#include "Runtime/Utilities/Path.h"

#include <algorithm>

namespace Nuvak {

static std::string& CurrentDirectory() {
    static std::string path;
    return path;
}

void SetCurrentDirectory(std::string path) { CurrentDirectory() = std::move(path); }
const std::string& GetCurrentDirectory() { return CurrentDirectory(); }

bool IsAbsolutePath(std::string_view path) { return path.starts_with('/'); }

std::string MakeAbsolutePath(std::string_view path) {
    return IsAbsolutePath(path) ? std::string(path) : JoinPath(CurrentDirectory(), path);
}

std::string JoinPath(std::string_view a, std::string_view b, char separator) {
    std::string path(a);
    if (a.empty() || b.empty()) return path.append(b);
    if (a.ends_with(separator) && b.starts_with(separator)) b.remove_prefix(1);
    if (!a.ends_with(separator) && !b.starts_with(separator)) path += separator;
    return path.append(b);
}

std::string AddExtension(std::string_view path, std::string_view extension) {
    std::string result(path);
    if (!extension.empty()) result.append(".").append(extension);
    return result;
}

/// The position of the '.' before the extension, or npos.
static size_t FindExtension(std::string_view path) {
    const size_t dot = path.rfind('.');
    const size_t slash = path.rfind('/');
    const bool isInFolderName = dot != path.npos && slash != path.npos && dot < slash;
    return isInFolderName ? path.npos : dot;
}

std::string StripExtension(std::string_view path) { return std::string(path.substr(0, FindExtension(path))); }

std::string GetExtension(std::string_view path) {
    const size_t dot = FindExtension(path);
    return dot == path.npos ? "" : std::string(path.substr(dot + 1));
}

std::string GetFileNamePart(std::string_view path) { return std::string(path.substr(path.rfind('/') + 1)); }

std::string GetParentPath(std::string_view path) {
    const size_t slash = path.rfind('/');
    return slash == path.npos ? "" : std::string(path.substr(0, slash));
}

void ConvertBackslashesToSlashes(std::string& path) { std::ranges::replace(path, '\\', '/'); }

} // namespace Nuvak
