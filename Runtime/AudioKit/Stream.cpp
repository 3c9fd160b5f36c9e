#include "Runtime/AudioKit/Stream.h"

#include "Runtime/AudioKit/AudioTypes.h"
#include "Runtime/Utilities/LogReporter.h"

#include <utility>

namespace Nuvak {

Stream::Stream(const Sound& sound, int64_t firstFrame)
    : m_Decoder(Decoder::Open(sound.streamedData, sound.format.frames)), m_Format(sound.format),
      m_FirstFrame(firstFrame), m_Ring(static_cast<size_t>(kRingFrames * m_Format.channels)), m_Written(firstFrame),
      m_Released(firstFrame) {
    // What arrived last may say otherwise than the start did.
    if (m_Decoder->GetFormat().channels != m_Format.channels) throw SoundError("Its channels have changed.");
    if (firstFrame > 0) m_Decoder->Seek(firstFrame);
    FillUpTo(firstFrame + kChunkFrames);
}

void Stream::FillUpTo(int64_t end) {
    const std::scoped_lock lock(m_DecoderMutex);
    while (m_Written + kChunkFrames <= end && !m_Decoder->IsWaitingForData()) {
        const int64_t framesLeft = m_Format.frames - m_Written % m_Format.frames;
        const int64_t count = std::min({kChunkFrames, kRingFrames - m_Written % kRingFrames, framesLeft});
        const std::span chunk(&m_Ring[GetRingIndex(m_Written)], static_cast<size_t>(count * m_Format.channels));
        const auto decoded = static_cast<int64_t>(m_Decoder->Read(chunk));
        std::fill(chunk.begin() + decoded * m_Format.channels, chunk.end(), 0.0f);
        if (IsFarShort(m_Format.frames - framesLeft + decoded, m_Format) && decoded < count &&
            !std::exchange(m_HasReportedDamage, true))
            ReportMessage("A streamed sound is damaged or cut off.");
        if (count == framesLeft) m_Decoder->Seek(0);
        m_Written += count;
    }
}

Streamer::~Streamer() {
    {
        const std::scoped_lock lock(m_Mutex);
        m_Thread.RequestQuit();
    }
    Wake();
    m_Thread.Join();
}

std::shared_ptr<Stream> Streamer::Open(const Sound& sound, int64_t firstFrame) {
    const auto stream = std::make_shared<Stream>(sound, firstFrame);
    const std::scoped_lock lock(m_Mutex);
    std::erase_if(m_Streams, [](const std::weak_ptr<Stream>& old) { return old.expired(); });
    m_Streams.push_back(stream);
    if (!m_Thread.IsRunning()) m_Thread.Run([this] { Run(); });
    Wake();
    return stream;
}

void Streamer::FillAll() {
    for (size_t i = 0;; ++i) {
        std::unique_lock lock(m_Mutex);
        if (i >= m_Streams.size()) return;
        const std::shared_ptr<Stream> stream = m_Streams[i].lock();
        lock.unlock();
        if (stream) stream->Fill();
    }
}

void Streamer::Run() {
    while (true) {
        FillAll();
        std::unique_lock lock(m_Mutex);
        if (m_Thread.IsQuitRequested()) return;
        m_Wake.wait(lock);
    }
}

} // namespace Nuvak
