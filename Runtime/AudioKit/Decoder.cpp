#include "Runtime/AudioKit/Decoder.h"

#include "Runtime/AudioKit/AudioTypes.h"

#include <libopenmpt/libopenmpt.h>
#include <mpg123.h>
#include <sndfile.h>

#include <cmath>
#include <cstring>
#include <mutex>

namespace Nuvak {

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

/// A place in the data, which libraries read as if it were a file.
class DataCursor {
public:
    explicit DataCursor(std::shared_ptr<const SoundData> data) : m_Data(std::move(data)) {}

    int64_t GetSize() const { return static_cast<int64_t>(m_Data->GetSize()); }
    int64_t GetPosition() const { return m_Position; }
    int64_t Seek(int64_t offset, int origin) {
        const int64_t base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? m_Position : GetSize();
        return m_Position = base + std::clamp(offset, -base, GetSize() - base);
    }
    int64_t Read(void* buffer, int64_t size) {
        const size_t count = m_Data->Read(static_cast<size_t>(m_Position), buffer, static_cast<size_t>(size));
        m_Position += static_cast<int64_t>(count);
        return static_cast<int64_t>(count);
    }
    bool IsWaitingForData() const {
        return !m_Data->IsComplete() && m_Data->GetArrivedSize() < static_cast<size_t>(m_Position) + kDownloadLead;
    }

private:
    std::shared_ptr<const SoundData> m_Data;
    int64_t m_Position = 0;
};

class FileDecoder : public Decoder {
public:
    explicit FileDecoder(std::shared_ptr<const SoundData> data) : m_Cursor(std::move(data)) {
        SF_VIRTUAL_IO access = {.get_filelen = [](void* cursor) -> sf_count_t { return Of(cursor).GetSize(); },
                                .seek = [](sf_count_t offset, int origin, void* cursor) -> sf_count_t {
                                    return Of(cursor).Seek(offset, origin);
                                },
                                .read = [](void* buffer, sf_count_t size, void* cursor) -> sf_count_t {
                                    return Of(cursor).Read(buffer, size);
                                },
                                .write = nullptr,
                                .tell = [](void* cursor) -> sf_count_t { return Of(cursor).GetPosition(); }};
        static std::mutex openMutex; // opening keeps its errors in globals
        const std::scoped_lock lock(openMutex);
        m_File = sf_open_virtual(&access, SFM_READ, &m_Info, &m_Cursor);
        m_Format = {m_Info.samplerate, std::min(m_Info.channels, 2), m_Info.frames};
    }
    ~FileDecoder() override {
        if (m_File) sf_close(m_File);
    }

    bool IsOpen() const { return m_File; }
    void Seek(int64_t frame) override { sf_seek(m_File, frame, SEEK_SET); }
    bool IsWaitingForData() const override { return m_Cursor.IsWaitingForData(); }

private:
    static DataCursor& Of(void* cursor) { return *static_cast<DataCursor*>(cursor); }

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

    DataCursor m_Cursor;
    SF_INFO m_Info = {};
    SNDFILE* m_File = nullptr;
};

/// Whether it begins with a frame, or with a tag that may hold pictures.
bool MayBeMPEG(const SoundData& data) {
    uint8_t start[3] = {};
    data.Read(0, start, sizeof start);
    return (start[0] == 0xFF && start[1] >= 0xE0) || std::memcmp(start, "ID3", sizeof start) == 0;
}

/// Of the tag in front of the sound, which may hold a picture. It stands in the tag's head, seven bits a byte.
int64_t ReadTagSize(const SoundData& data) {
    uint8_t head[10] = {};
    data.Read(0, head, sizeof head);
    if (std::memcmp(head, "ID3", 3) != 0) return 0;
    return std::ssize(head) + (int64_t{head[6]} << 21 | int64_t{head[7]} << 14 | int64_t{head[8]} << 7 | head[9]);
}

bool HaveFramesArrived(const SoundData& data) {
    constexpr int64_t kFirstFrames = 4096;
    return data.IsComplete() || static_cast<int64_t>(data.GetArrivedSize()) >= ReadTagSize(data) + kFirstFrames;
}

/// libsndfile can read these too, but it only guesses their length, and opens none that is yet to arrive.
class MPEGDecoder : public Decoder {
public:
    MPEGDecoder(std::shared_ptr<const SoundData> data, int64_t knownFrames)
        : m_WasComplete(data->IsComplete()), m_TagSize(ReadTagSize(*data)), m_Cursor(std::move(data)) {
        static const bool isKitReady = mpg123_init() == MPG123_OK;
        m_File = isKitReady ? mpg123_new(nullptr, nullptr) : nullptr;
        if (!m_File) return;
        // The end may not have arrived, so it isn't looked at for tags.
        mpg123_param(m_File, MPG123_ADD_FLAGS,
                     MPG123_QUIET | MPG123_FORCE_FLOAT | MPG123_SKIP_ID3V2 | MPG123_NO_PEEK_END | MPG123_FORCE_SEEKABLE,
                     0);
        mpg123_replace_reader_handle(
            m_File,
            [](void* cursor, void* buffer, size_t size) -> mpg123_ssize_t {
                return Of(cursor).Read(buffer, static_cast<int64_t>(size));
            },
            [](void* cursor, off_t offset, int origin) -> off_t { return Of(cursor).Seek(offset, origin); }, nullptr);
        long sampleRate = 0;
        int channels = 0, encoding = 0;
        m_IsOpen = mpg123_open_handle(m_File, &m_Cursor) == MPG123_OK &&
                   mpg123_getformat(m_File, &sampleRate, &channels, &encoding) == MPG123_OK &&
                   (m_WasComplete || knownFrames > 0 || SaysItsLength());
        if (!m_IsOpen) return;
        mpg123_format_none(m_File); // frames of any other format are turned into that of the first
        mpg123_format(m_File, sampleRate, channels, encoding);
        m_Format = {static_cast<int>(sampleRate), channels, knownFrames > 0 ? knownFrames : FindLength()};
    }
    ~MPEGDecoder() override { mpg123_delete(m_File); }

    bool IsOpen() const { return m_IsOpen; }
    void Seek(int64_t frame) override { mpg123_seek(m_File, frame, SEEK_SET); }
    bool IsWaitingForData() const override { return m_Cursor.IsWaitingForData(); }

private:
    static DataCursor& Of(void* cursor) { return *static_cast<DataCursor*>(cursor); }

    /// In its first frame, or by its size while all frames have the same rate. Of others all have to be there.
    bool SaysItsLength() {
        constexpr int kFramesToCompare = 50;
        mpg123_frameinfo info = {};
        if (mpg123_info(m_File, &info) != MPG123_OK || info.vbr != MPG123_CBR) return true;
        const int rate = info.bitrate;
        for (int i = 0; i < kFramesToCompare; ++i)
            if (mpg123_framebyframe_next(m_File) != MPG123_OK || mpg123_info(m_File, &info) != MPG123_OK ||
                info.bitrate != rate)
                return false;
        return mpg123_seek(m_File, 0, SEEK_SET) == 0;
    }

    /// As the file's first frame has it, or else by counting all frames. Of a download it may be an estimate, by its
    /// whole size: the kit takes the end of what had arrived for that of the file.
    int64_t FindLength() {
        if (!m_WasComplete) mpg123_set_filesize(m_File, m_Cursor.GetSize() - m_TagSize);
        if (const int64_t length = mpg123_length(m_File); length > 0) return length;
        mpg123_scan(m_File);
        return mpg123_length(m_File);
    }

    size_t ReadFrames(float* samples, size_t frames) override {
        const size_t frameSize = sizeof(float) * static_cast<size_t>(m_Format.channels);
        size_t size = 0;
        mpg123_read(m_File, samples, frames * frameSize, &size);
        return size / frameSize;
    }

    bool m_WasComplete; // when it was opened
    int64_t m_TagSize;
    DataCursor m_Cursor;
    mpg123_handle* m_File = nullptr;
    bool m_IsOpen = false;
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

std::unique_ptr<Decoder> OpenAnyFormat(std::shared_ptr<const SoundData> data, int64_t knownFrames) {
    if (data->isMPEG || MayBeMPEG(*data)) {
        if (!HaveFramesArrived(*data)) throw SoundError(kUnsupportedFormat);
        if (auto decoder = std::make_unique<MPEGDecoder>(data, knownFrames); decoder->IsOpen()) return decoder;
        if (data->isMPEG) throw SoundError(kUnsupportedFormat);
    }
    if (auto decoder = std::make_unique<FileDecoder>(data); decoder->IsOpen()) return decoder;
    if (!data->IsComplete()) throw SoundError(kUnsupportedFormat);
    return std::make_unique<TrackerDecoder>(*data);
}

} // namespace

std::unique_ptr<Decoder> Decoder::Open(std::shared_ptr<const SoundData> data, int64_t knownFrames) {
    if (IsCutOff(*data)) throw SoundError("The file is cut off.");
    std::unique_ptr<Decoder> decoder = OpenAnyFormat(std::move(data), knownFrames);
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

} // namespace Nuvak
