#pragma once

#include "Runtime/AudioKit/Decoder.h"

namespace Nuvak {

/// What channels play. It never changes, and needs no mixer: any thread can make one.
struct Sound {
    SoundFormat format;
    std::vector<float> samples;                    ///< all of them, unless it is streamed
    std::shared_ptr<const SoundData> streamedData; ///< what each of its channels decodes while it plays
};

// Both throw SoundError.
std::shared_ptr<const Sound> DecodeSound(std::shared_ptr<const SoundData> data);
std::shared_ptr<const Sound> OpenStreamedSound(std::shared_ptr<const SoundData> data);

} // namespace Nuvak
