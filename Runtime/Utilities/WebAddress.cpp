#include "Runtime/Utilities/WebAddress.h"

#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

namespace Nuvak {

bool IsWebAddress(std::string_view url) {
    const std::string lowerCase = ToLowerCopy(std::string(url));
    return (lowerCase.starts_with("http://") || lowerCase.starts_with("https://")) &&
           std::ranges::none_of(url, [](unsigned char letter) { return letter <= ' ' || letter == 0x7f; });
}

std::string EscapeForAddress(std::string_view text) {
    constexpr std::string_view kPlain = "abcdefghijklmnopqrstuvwxyz0123456789-._~";
    std::string escaped;
    for (const char letter : text)
        if (kPlain.find(ToLower(letter)) != kPlain.npos)
            escaped += letter;
        else
            escaped += FormatString("%%%02X", static_cast<unsigned char>(letter));
    return escaped;
}

std::string ToFileAddress(std::string_view path) {
    std::string url = "file://";
    for (const std::string& name : SplitString(path, '/')) url += '/' + EscapeForAddress(name);
    return url;
}

std::string RemoveCredentials(std::string url) {
    constexpr std::string_view kBehindScheme = "://";
    const size_t scheme = url.find(kBehindScheme);
    const size_t start = scheme == url.npos ? 0 : scheme + kBehindScheme.size();
    const size_t at = url.rfind('@', url.find_first_of("/?#", start));
    if (at != url.npos && at >= start) url.erase(start, at + 1 - start);
    return url;
}

std::string GetFileNameOfAddress(std::string_view url) { return GetFileNamePart(url.substr(0, url.find('?'))); }

} // namespace Nuvak
