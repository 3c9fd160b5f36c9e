// Between UTF-8 and one number for each character. Both ways replace what the target held, and use its memory again.
#pragma once

#include <string>
#include <string_view>

/// Bytes that are no character become U+FFFD.
void DecodeUTF8(std::string_view text, std::u32string& characters);
void EncodeUTF8(std::u32string_view characters, std::string& text);
