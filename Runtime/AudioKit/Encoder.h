#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace Nuvak {

/// The bytes of a WAV file of 16 bits. `samples` has those of each frame side by side, from -1 to 1.
std::vector<uint8_t> EncodeWave(std::span<const float> samples, int channels, int sampleRate);

} // namespace Nuvak
