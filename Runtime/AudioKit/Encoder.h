#pragma once

#include <cstdint>
#include <span>
#include <vector>

enum class SoundEncoding { Wave, Vorbis };

/// The bytes of a sound file: WAV of 16 bits, or Ogg. `samples` has those of each frame side by side.
std::vector<uint8_t> EncodeSound(std::span<const float> samples, int channels, int sampleRate, SoundEncoding encoding);
