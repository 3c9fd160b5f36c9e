#pragma once

#include "Runtime/Images/ImageFile.h"

namespace Nuvak {

/// Decodes a JPEG file as RGB24. Returns what is wrong with it, or nothing.
std::string DecodeJPEG(std::span<const uint8_t> file, const AllocateImage& allocate);

} // namespace Nuvak
