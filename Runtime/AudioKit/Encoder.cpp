#include "Runtime/AudioKit/Encoder.h"

#include "Runtime/AudioKit/AudioTypes.h"

#include <sndfile.h>

namespace {

struct MemoryFile {
    std::vector<uint8_t> bytes;
    sf_count_t position = 0;

    static MemoryFile& Of(void* self) { return *static_cast<MemoryFile*>(self); }

    sf_count_t Seek(sf_count_t offset, int origin) {
        return position = offset + (origin == SEEK_SET ? 0 : origin == SEEK_CUR ? position : std::ssize(bytes));
    }
    sf_count_t Write(const void* buffer, sf_count_t size) {
        bytes.resize(static_cast<size_t>(std::max(std::ssize(bytes), position + size)));
        std::copy_n(static_cast<const uint8_t*>(buffer), size, bytes.begin() + position);
        position += size;
        return size;
    }
};

} // namespace

std::vector<uint8_t> EncodeSound(std::span<const float> samples, int channels, int sampleRate, SoundEncoding encoding) {
    SF_VIRTUAL_IO access = {
        .get_filelen = [](void* self) { return std::ssize(MemoryFile::Of(self).bytes); },
        .seek = [](sf_count_t offset, int origin, void* self) { return MemoryFile::Of(self).Seek(offset, origin); },
        .read = [](void*, sf_count_t, void*) { return sf_count_t(0); },
        .write = [](const void* buffer, sf_count_t size, void* self) { return MemoryFile::Of(self).Write(buffer, size); },
        .tell = [](void* self) { return MemoryFile::Of(self).position; }};
    SF_INFO info = {};
    info.samplerate = sampleRate;
    info.channels = channels;
    info.format = encoding == SoundEncoding::Wave ? SF_FORMAT_WAV | SF_FORMAT_PCM_16 : SF_FORMAT_OGG | SF_FORMAT_VORBIS;

    MemoryFile memory;
    SNDFILE* const file = sf_open_virtual(&access, SFM_WRITE, &info, &memory);
    if (!file) throw SoundError(sf_strerror(nullptr));
    sf_command(file, SFC_SET_CLIPPING, nullptr, SF_TRUE);
    constexpr size_t kSamplesAtOnce = 8192; // the Vorbis encoder keeps them on its stack
    for (size_t done = 0; done < samples.size(); done += kSamplesAtOnce)
        sf_write_float(file, &samples[done], static_cast<sf_count_t>(std::min(kSamplesAtOnce, samples.size() - done)));
    sf_close(file);
    return std::move(memory.bytes);
}
