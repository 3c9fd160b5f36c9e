// Sounds that are decoded while they play. A stream is a ring of frames between two threads that never wait for each
// other: the streamer's fills it, the mixer's empties it. It starts its sound again at the end and counts its frames
// on, so a loop is there in time whenever a channel decides to loop.
#pragma once

#include "Runtime/AudioKit/Sound.h"
#include "Runtime/Utilities/Thread.h"

#include <condition_variable>
#include <mutex>

namespace Nuvak {

class Stream {
public:
    /// Ready to be played from a frame on. Throws SoundError.
    Stream(const Sound& sound, int64_t firstFrame);

    /// Decodes until the ring is full, or the download has nothing more.
    void Fill() { FillUpTo(m_Released + kRingFrames); }

    // For the mixer.
    bool HasFramesBefore(int64_t end) const { return end <= m_Written; }
    /// One that it has; null for those before the first.
    const float* GetFrame(int64_t frame) const { return frame < m_FirstFrame ? nullptr : &m_Ring[GetRingIndex(frame)]; }
    void ReleaseFramesBefore(int64_t frame) { m_Released = std::max(frame, m_FirstFrame); }
    bool IsHalfEmpty() const { return m_Written - m_Released < kRingFrames / 2; }

private:
    static constexpr int64_t kRingFrames = 1 << 16, kChunkFrames = 1 << 12;

    size_t GetRingIndex(int64_t frame) const { return static_cast<size_t>(frame % kRingFrames * m_Format.channels); }
    void FillUpTo(int64_t end);

    std::mutex m_DecoderMutex;
    const std::unique_ptr<Decoder> m_Decoder;
    bool m_HasReportedDamage = false;
    const SoundFormat m_Format;
    const int64_t m_FirstFrame;
    std::vector<float> m_Ring;
    std::atomic<int64_t> m_Written, m_Released;
};

/// Keeps streams filled for as long as somebody holds them. Its thread starts with the first.
class Streamer {
public:
    ~Streamer();

    /// Throws SoundError.
    std::shared_ptr<Stream> Open(const Sound& sound, int64_t firstFrame);
    /// Waits for nothing. A call that comes while the thread works is lost, so it is repeated until it has helped.
    void Wake() { m_Wake.notify_one(); }
    /// Does the thread's work on the caller's.
    void FillAll();

private:
    void Run();

    std::mutex m_Mutex;
    std::condition_variable m_Wake;
    std::vector<std::weak_ptr<Stream>> m_Streams;
    Thread m_Thread;
};

} // namespace Nuvak
