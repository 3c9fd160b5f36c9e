// Helpers for byte strings. Text is UTF-8; "case" means that of ASCII letters, and every other byte stays as it is.
#pragma once

#include <cstdarg>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

/// Formats as printf does, up to 10239 characters; what is longer is cut.
[[gnu::format(printf, 1, 2)]] std::string FormatString(const char* format, ...);
[[gnu::format(printf, 1, 0)]] std::string VFormatString(const char* format, va_list arguments);

/// The number at the start of the text, after blanks and a sign; 0 when there is none.
int ParseInt(const std::string& text);

constexpr char ToLower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c | 0x20) : c; }
constexpr char ToUpper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c & ~0x20) : c; }
std::string ToLowerCopy(std::string text);
std::string ToUpperCopy(std::string text);

/// Negative, 0 or positive as `a` comes before, equals or comes after `b`, when case doesn't count.
int CompareNoCase(std::string_view a, std::string_view b);

/// The pieces between separators, without the empty ones.
std::vector<std::string> SplitString(std::string_view text, char separator);

/// Packs a version such as "3.4.2f2" into a number that is greater for a later version: one hexadecimal digit for each
/// decimal one, two of the major version, then minor, fix, release type and three of the build.
uint32_t VersionStringToNumber(std::string_view version);

/// False, with no units, when `text` isn't well-formed UTF-8. A character that the end of the text cuts off is dropped.
bool UTF8ToUTF16String(std::string_view text, std::vector<uint16_t>& units);

} // namespace Nuvak
