#include "Runtime/Utilities/Unicode.h"

namespace Nuvak {

static constexpr char32_t kReplacement = 0xFFFD;

static bool IsCharacter(char32_t number) { return number <= 0x10FFFF && (number < 0xD800 || number > 0xDFFF); }

size_t SequenceLength(uint8_t first) {
    if (first < 0x80) return 1;
    if (first < 0xC2 || first > 0xF4) return 0;
    return first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
}

bool DecodeSequence(std::string_view sequence, char32_t& character) {
    constexpr uint8_t kBitsOfFirst[] = {0, 0x7F, 0x1F, 0x0F, 0x07};
    constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};
    character = static_cast<uint8_t>(sequence.front()) & kBitsOfFirst[sequence.size()];
    for (const char byte : sequence.substr(1)) {
        if ((byte & 0xC0) != 0x80) return false;
        character = character << 6 | (byte & 0x3F);
    }
    return character >= kSmallest[sequence.size()] && IsCharacter(character);
}

void DecodeUTF8(std::string_view text, std::u32string& characters) {
    characters.clear();
    while (!text.empty()) {
        const size_t length = SequenceLength(static_cast<uint8_t>(text.front()));
        char32_t character;
        const bool isValid = length > 0 && length <= text.size() && DecodeSequence(text.substr(0, length), character);
        characters += isValid ? character : kReplacement;
        text.remove_prefix(isValid ? length : 1);
    }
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

} // namespace Nuvak
