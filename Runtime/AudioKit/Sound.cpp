#include "Runtime/AudioKit/Sound.h"

#include "Runtime/AudioKit/AudioTypes.h"

#include <array>

namespace Nuvak {

std::shared_ptr<const Sound> DecodeSound(std::shared_ptr<const SoundData> data) {
    constexpr int64_t kMostDecodedFrames = 10 * 60 * kOutputRate;
    const std::unique_ptr<Decoder> decoder = Decoder::Open(std::move(data));
    const auto sound = std::make_shared<Sound>();
    SoundFormat& format = sound->format = decoder->GetFormat();
    if (format.frames > kMostDecodedFrames) throw SoundError("It is too long to be played without streaming.");

    // Memory follows what is really there, not what the header promises.
    std::array<float, 8192> chunk;
    int64_t frames = 0;
    while (frames < format.frames) {
        const int64_t count = std::min(static_cast<int64_t>(decoder->Read(chunk)), format.frames - frames);
        if (count == 0) break;
        sound->samples.insert(sound->samples.end(), chunk.begin(), chunk.begin() + count * format.channels);
        frames += count;
    }
    if (IsFarShort(frames, format)) throw SoundError("The file is damaged or cut off.");
    sound->samples.shrink_to_fit();
    format.frames = frames;
    return sound;
}

std::shared_ptr<const Sound> OpenStreamedSound(std::shared_ptr<const SoundData> data) {
    return std::make_shared<Sound>(
        Sound{.format = Decoder::Open(data)->GetFormat(), .samples = {}, .streamedData = data});
}

} // namespace Nuvak
