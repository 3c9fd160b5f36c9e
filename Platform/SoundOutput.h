#pragma once

#include <cstdint>
#include <functional>
#include <future>
#include <memory>
#include <span>

namespace Nuvak {

/// The machine's speakers. A thread of the system asks for samples for as long as it lives, and follows the user's
/// choice of device.
class SoundOutput {
public:
    /// Fills a buffer with left and right samples in turn.
    using Source = std::function<void(std::span<float> samples)>;

    /// 12 ms: short enough not to be noticed, long enough for a busy machine.
    static constexpr int kUsualBufferFrames = 512;

    /// Null while the machine has no sound. One line on the console says so, however often it is tried.
    static std::unique_ptr<SoundOutput> Open(int sampleRate, int bufferFrames, Source source);
    /// The same on a thread of its own: to look for sound in vain can take a tenth of a second.
    static std::future<std::unique_ptr<SoundOutput>> OpenOnThread(int sampleRate, int bufferFrames, Source source);
    /// The source is not called any more once it returns.
    ~SoundOutput();

    /// The device was unplugged or has failed. Nothing is heard through this output any more.
    bool IsLost() const;

private:
    explicit SoundOutput(Source source) : m_Source(std::move(source)) {}

    Source m_Source;
    uint32_t m_Device = 0;
};

} // namespace Nuvak
