// Between UTF-8 and one number for each character.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace Nuvak {

/// How many bytes a character has, by its first one; 0 for a byte that can't be the first.
size_t SequenceLength(uint8_t first);
/// False when the bytes after the first are no continuation of it.
bool DecodeSequence(std::string_view sequence, char32_t& character);

/// Both replace what the target held, and use its memory again. What is no character becomes U+FFFD.
void DecodeUTF8(std::string_view text, std::u32string& characters);
void EncodeUTF8(std::u32string_view characters, std::string& text);

} // namespace Nuvak
