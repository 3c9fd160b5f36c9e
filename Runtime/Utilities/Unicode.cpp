#include "Runtime/Utilities/Unicode.h"

#include <bit>
#include <cstdint>

namespace {

constexpr char32_t kReplacement = 0xFFFD;
constexpr char32_t kLeastOfLength[] = {0, 0, 0x80, 0x800, 0x10000}; // a smaller one has a shorter form

bool IsCharacter(char32_t number) { return number <= 0x10FFFF && (number < 0xD800 || number > 0xDFFF); }

/// Takes the first character off a text that isn't empty.
char32_t TakeCharacter(std::string_view& text) {
    const auto first = static_cast<uint8_t>(text.front());
    text.remove_prefix(1);
    const int length = std::countl_one(first);
    if (length == 0) return first;
    if (length == 1 || length > 4) return kReplacement;

    char32_t character = first & (0x7F >> length);
    for (int i = 1; i < length; ++i, text.remove_prefix(1)) {
        if (text.empty() || (text.front() & 0xC0) != 0x80) return kReplacement;
        character = character << 6 | (text.front() & 0x3F);
    }
    return character >= kLeastOfLength[length] && IsCharacter(character) ? character : kReplacement;
}

} // namespace

void DecodeUTF8(std::string_view text, std::u32string& characters) {
    characters.clear();
    while (!text.empty()) characters += TakeCharacter(text);
}

void EncodeUTF8(std::u32string_view characters, std::string& text) {
    text.clear();
    for (char32_t character : characters) {
        if (!IsCharacter(character)) character = kReplacement;
        const int following = (character >= 0x80) + (character >= 0x800) + (character >= 0x10000);
        text += static_cast<char>((following ? 0xFF80 >> following : 0) | character >> 6 * following);
        for (int i = following - 1; i >= 0; --i) text += static_cast<char>(0x80 | (character >> 6 * i & 0x3F));
    }
}
