// The machine's speakers. A sound server may take its time or never answer, and a device may go and come back. So a
// thread opens the device, closes it, and looks for another one when it is lost. Nobody waits for that thread for long:
// what it works with is shared, and stays behind with it.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <thread>

namespace Nuvak {

/// A thread of the system asks for samples for as long as there are speakers, and follows the user's choice of device.
class SoundOutput {
public:
    /// Fills a buffer with left and right samples in turn.
    using Source = std::function<void(std::span<float> samples)>;

    /// 12 ms: short enough not to be noticed, long enough for a busy machine.
    static constexpr int kUsualBufferFrames = 512;

    SoundOutput(int sampleRate, int bufferFrames, Source source);
    /// The source is not called any more once it returns.
    ~SoundOutput();

    /// Whether nobody asks for samples. Speakers that are being opened for the first time count as there, for a second:
    /// so they play the first sound from its beginning.
    bool IsSilent();

private:
    struct Line;

    std::shared_ptr<Line> m_Line;
    std::thread m_Thread;
    double m_StartTime;
};

} // namespace Nuvak
