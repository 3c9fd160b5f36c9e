#include "Runtime/Utilities/Text.h"

#include "Runtime/Utilities/Unicode.h"

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>

namespace Nuvak {

std::string VFormatString(const char* format, va_list arguments) {
    char buffer[10240];
    const int length = std::vsnprintf(buffer, sizeof(buffer), format, arguments);
    return std::string(buffer, std::clamp<int>(length, 0, sizeof(buffer) - 1));
}

std::string FormatString(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    std::string text = VFormatString(format, arguments);
    va_end(arguments);
    return text;
}

int ParseInt(const std::string& text) { return static_cast<int>(std::strtol(text.c_str(), nullptr, 10)); }

std::string ToLowerCopy(std::string text) {
    std::ranges::transform(text, text.begin(), ToLower);
    return text;
}

std::string ToUpperCopy(std::string text) {
    std::ranges::transform(text, text.begin(), ToUpper);
    return text;
}

int CompareNoCase(std::string_view a, std::string_view b) {
    const size_t sharedSize = std::min(a.size(), b.size());
    for (size_t i = 0; i < sharedSize; ++i)
        if (const int difference = uint8_t(ToLower(a[i])) - uint8_t(ToLower(b[i])); difference != 0) return difference;
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

std::vector<std::string> SplitString(std::string_view text, char separator) {
    std::vector<std::string> pieces;
    while (!text.empty()) {
        const size_t end = std::min(text.find(separator), text.size());
        if (end > 0) pieces.emplace_back(text.substr(0, end));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return pieces;
}

uint32_t VersionStringToNumber(std::string_view version) {
    if (version.empty()) return 0;
    const auto readDigits = [&](int most) {
        uint32_t digits = 0;
        for (; most > 0 && !version.empty() && version.front() >= '0' && version.front() <= '9'; --most) {
            digits = digits << 4 | static_cast<uint32_t>(version.front() - '0');
            version.remove_prefix(1);
        }
        return digits;
    };
    const auto readPart = [&]() -> uint32_t {
        if (!version.starts_with('.')) return 0;
        version.remove_prefix(1);
        return readDigits(1);
    };
    const auto readReleaseType = [&]() -> uint32_t {
        const char type = version.empty() ? 'r' : ToLower(version.front());
        version.remove_prefix(std::min<size_t>(1, version.size()));
        switch (type) {
        case 'd': return 2;
        case 'a': return 4;
        case 'b': return 6;
        case 'f':
        case 'r': return 8;
        default: return 0;
        }
    };
    const uint32_t major = readDigits(2);
    const uint32_t minor = readPart();
    const uint32_t fix = readPart();
    const uint32_t releaseType = readReleaseType();
    const uint32_t build = readDigits(3);
    return major << 24 | minor << 20 | fix << 16 | releaseType << 12 | build;
}

bool UTF8ToUTF16String(std::string_view text, std::vector<uint16_t>& units) {
    units.clear();
    units.reserve(text.size());
    while (!text.empty()) {
        const size_t length = SequenceLength(static_cast<uint8_t>(text.front()));
        if (length > text.size()) break;
        char32_t character;
        if (length == 0 || !DecodeSequence(text.substr(0, length), character)) {
            units.clear();
            return false;
        }
        text.remove_prefix(length);

        if (character >= 0x10000) {
            units.push_back(static_cast<uint16_t>(0xD800 + ((character - 0x10000) >> 10)));
            character = 0xDC00 + (character & 0x3FF);
        }
        units.push_back(static_cast<uint16_t>(character));
    }
    return true;
}

} // namespace Nuvak
