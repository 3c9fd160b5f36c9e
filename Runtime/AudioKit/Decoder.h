// Turns sound files into samples: WAV, AIFF and Ogg with libsndfile, MPEG with libmpg123, the tracker formats with
// libopenmpt. The bytes say which they are. Whatever a file holds, what comes out has one or two channels and lies
// between -1 and 1.
#pragma once

#include "Runtime/AudioKit/SoundData.h"

#include <span>

namespace Nuvak {

struct SoundFormat {
    int sampleRate = 0;
    int channels = 0;
    int64_t frames = 0;
};

/// Whether a sound that ends after so many frames is damaged. The length of an MPEG file that was still arriving is an
/// estimate.
constexpr bool IsFarShort(int64_t frames, const SoundFormat& promised) { return frames * 10 < promised.frames * 9; }

class Decoder {
public:
    /// Throws SoundError. To find the length may take a look at the whole file, unless it is known.
    static std::unique_ptr<Decoder> Open(std::shared_ptr<const SoundData> data, int64_t knownFrames = 0);
    virtual ~Decoder() = default;

    const SoundFormat& GetFormat() const { return m_Format; }

    /// Says how many frames it has read: fewer than there is room for where the sound ends or is damaged.
    size_t Read(std::span<float> samples);
    virtual void Seek(int64_t frame) = 0;
    /// Whether the next Read might need bytes that a download hasn't brought yet.
    virtual bool IsWaitingForData() const { return false; }

protected:
    virtual size_t ReadFrames(float* samples, size_t frames) = 0;

    SoundFormat m_Format;
};

/// A download is read only so far behind its front: enough for a file's header, or for any one Read.
inline constexpr size_t kDownloadLead = 64000;

} // namespace Nuvak
