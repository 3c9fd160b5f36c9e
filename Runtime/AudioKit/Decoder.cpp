#include "Runtime/AudioKit/Decoder.h"

#include "Runtime/AudioKit/AudioTypes.h"

#include <libopenmpt/libopenmpt.h>
#include <sndfile.h>

#include <cmath>
#include <mutex>

namespace {

constexpr int kHighestSampleRate = 192000;
constexpr int64_t kMostFrames = 1 << 30;
constexpr const char* kUnsupportedFormat = "Unsupported file or audio format.";

/// WAV and AIFF files begin with their size. libsndfile would play what is left of one without a word.
bool IsCutOff(const SoundData& data) {
    struct {
        char tag[4];
        uint32_t size;
    } header = {};
    data.Read(0, &header, sizeof header);
    const std::string_view tag(header.tag, 4);
    const uint32_t size = tag == "RIFF" ? header.size : tag == "FORM" ? __builtin_bswap32(header.size) : 0;
    return size < INT32_MAX && size > data.GetSize(); // programs that can't know the size write a huge one
}

class FileDecoder : public Decoder {
public:
    explicit FileDecoder(std::shared_ptr<const SoundData> data) : m_Data(std::move(data)) {
        SF_VIRTUAL_IO access = {
            .get_filelen = [](void* self) { return static_cast<sf_count_t>(Of(self).m_Data->GetSize()); },
            .seek = [](sf_count_t offset, int origin, void* self) { return Of(self).SeekBytes(offset, origin); },
            .read = [](void* buffer, sf_count_t size, void* self) { return Of(self).ReadBytes(buffer, size); },
            .write = nullptr,
            .tell = [](void* self) { return Of(self).m_Position; }};
        static std::mutex openMutex; // opening keeps its errors in globals
        const std::scoped_lock lock(openMutex);
        m_File = sf_open_virtual(&access, SFM_READ, &m_Info, this);
        m_Format = {m_Info.samplerate, std::min(m_Info.channels, 2), m_Info.frames};
    }
    ~FileDecoder() override {
        if (m_File) sf_close(m_File);
    }

    bool IsOpen() const { return m_File; }
    void Seek(int64_t frame) override { sf_seek(m_File, frame, SEEK_SET); }
    bool IsWaitingForData() const override {
        return !m_Data->IsComplete() && m_Data->GetArrivedSize() < static_cast<size_t>(m_Position) + kDownloadLead;
    }

private:
    static FileDecoder& Of(void* self) { return *static_cast<FileDecoder*>(self); }

    sf_count_t SeekBytes(sf_count_t offset, int origin) {
        const auto size = static_cast<sf_count_t>(m_Data->GetSize());
        const sf_count_t base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? m_Position : size;
        return m_Position = base + std::clamp(offset, -base, size - base);
    }

    sf_count_t ReadBytes(void* buffer, sf_count_t size) {
        const auto count =
            static_cast<sf_count_t>(m_Data->Read(static_cast<size_t>(m_Position), buffer, static_cast<size_t>(size)));
        m_Position += count;
        return count;
    }

    size_t ReadAllChannels(float* samples, size_t frames) {
        return static_cast<size_t>(
            std::max<sf_count_t>(sf_readf_float(m_File, samples, static_cast<sf_count_t>(frames)), 0));
    }

    size_t ReadFrames(float* samples, size_t frames) override {
        const auto channels = static_cast<size_t>(m_Info.channels);
        if (channels <= 2) return ReadAllChannels(samples, frames);

        // Further channels go to the left and to the right in turn.
        std::vector<float> all(frames * channels);
        frames = ReadAllChannels(all.data(), frames);
        std::fill_n(samples, frames * 2, 0.0f);
        for (size_t i = 0; i < frames * channels; ++i)
            samples[i / channels * 2 + i % channels % 2] += all[i] * 2 / static_cast<float>(channels);
        return frames;
    }

    std::shared_ptr<const SoundData> m_Data;
    sf_count_t m_Position = 0;
    SF_INFO m_Info = {};
    SNDFILE* m_File = nullptr;
};

class TrackerDecoder : public Decoder {
public:
    explicit TrackerDecoder(const SoundData& data) {
        std::vector<uint8_t> bytes(data.GetSize());
        bytes.resize(data.Read(0, bytes.data(), bytes.size()));
        m_Module = openmpt_module_create_from_memory2(bytes.data(), bytes.size(), &openmpt_log_func_silent, nullptr,
                                                      nullptr, nullptr, nullptr, nullptr, nullptr);
        if (!m_Module) throw SoundError(kUnsupportedFormat);
        const double frames = openmpt_module_get_duration_seconds(m_Module) * kOutputRate;
        m_Format = {kOutputRate, 2, frames < kMostFrames ? std::llround(frames) : 0};
    }
    ~TrackerDecoder() override { openmpt_module_destroy(m_Module); }

    void Seek(int64_t frame) override {
        openmpt_module_set_position_seconds(m_Module, static_cast<double>(frame) / kOutputRate);
    }

private:
    size_t ReadFrames(float* samples, size_t frames) override {
        return openmpt_module_read_interleaved_float_stereo(m_Module, kOutputRate, frames, samples);
    }

    openmpt_module* m_Module = nullptr;
};

std::unique_ptr<Decoder> OpenAnyFormat(std::shared_ptr<const SoundData> data) {
    if (auto decoder = std::make_unique<FileDecoder>(data); decoder->IsOpen()) return decoder;
    if (!data->IsComplete()) throw SoundError(kUnsupportedFormat);
    return std::make_unique<TrackerDecoder>(*data);
}

} // namespace

std::unique_ptr<Decoder> Decoder::Open(std::shared_ptr<const SoundData> data) {
    if (IsCutOff(*data)) throw SoundError("The file is cut off.");
    std::unique_ptr<Decoder> decoder = OpenAnyFormat(std::move(data));
    const auto [sampleRate, channels, frames] = decoder->GetFormat();
    if (sampleRate < 1 || sampleRate > kHighestSampleRate || channels < 1) throw SoundError(kUnsupportedFormat);
    if (frames < 1 || frames > kMostFrames) throw SoundError("The file is empty or has no end.");
    return decoder;
}

size_t Decoder::Read(std::span<float> samples) {
    const auto channels = static_cast<size_t>(m_Format.channels);
    const size_t frames = ReadFrames(samples.data(), samples.size() / channels);
    for (float& sample : samples.first(frames * channels))
        sample = std::isfinite(sample) ? std::clamp(sample, -1.0f, 1.0f) : 0;
    return frames;
}
