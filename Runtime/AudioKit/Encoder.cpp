#include "Runtime/AudioKit/Encoder.h"

#include "Runtime/AudioKit/AudioTypes.h"

#include <cmath>
#include <cstring>

namespace Nuvak {

namespace {

struct WaveHeader {
    char fileTag[4] = {'R', 'I', 'F', 'F'};
    uint32_t restSize;
    char formatTag[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
    uint32_t formatSize = 16;
    uint16_t encoding = 1; // whole numbers
    uint16_t channels;
    uint32_t sampleRate, bytesPerSecond;
    uint16_t bytesPerFrame, bitsPerSample = 16;
    char dataTag[4] = {'d', 'a', 't', 'a'};
    uint32_t dataSize;
};

} // namespace

std::vector<uint8_t> EncodeWave(std::span<const float> samples, int channels, int sampleRate) {
    std::vector<uint8_t> bytes(sizeof(WaveHeader) + samples.size() * sizeof(int16_t));
    const WaveHeader header = {.restSize = static_cast<uint32_t>(bytes.size() - offsetof(WaveHeader, formatTag)),
                               .channels = static_cast<uint16_t>(channels),
                               .sampleRate = static_cast<uint32_t>(sampleRate),
                               .bytesPerSecond = static_cast<uint32_t>(sampleRate * channels * sizeof(int16_t)),
                               .bytesPerFrame = static_cast<uint16_t>(channels * sizeof(int16_t)),
                               .dataSize = static_cast<uint32_t>(bytes.size() - sizeof(WaveHeader))};
    std::memcpy(bytes.data(), &header, sizeof header);
    uint8_t* next = bytes.data() + sizeof header;
    for (const float sample : samples) {
        const auto value = static_cast<int16_t>(std::lrint(ClampSetting(sample, -1, 1) * INT16_MAX));
        std::memcpy(next, &value, sizeof value);
        next += sizeof value;
    }
    return bytes;
}

} // namespace Nuvak
