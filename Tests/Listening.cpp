#include "Tests/Listening.h"

#include "Runtime/Utilities/File.h"
#include "Tests/TemporaryFolder.h"

#include <sndfile.h>

#include <numbers>

namespace Nuvak {
inline namespace Tests {

std::vector<float> MakeSine(float frequency, float seconds, int sampleRate) {
    std::vector<float> samples(static_cast<size_t>(std::lround(seconds * static_cast<float>(sampleRate))));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = kToneLevel * static_cast<float>(
                                      std::sin(2 * std::numbers::pi * frequency * static_cast<double>(i) / sampleRate));
    return samples;
}

std::string MakeToneFile(const FileKind& kind, float seconds, float frequency) {
    const TemporaryFolder folder;
    SF_INFO info = {.frames = 0,
                    .samplerate = kind.sampleRate,
                    .channels = kind.channels,
                    .format = kind.format,
                    .sections = 0,
                    .seekable = 0};
    std::vector<float> samples;
    for (const float sample : MakeSine(frequency, seconds, kind.sampleRate))
        samples.insert(samples.end(), kind.channels, sample);
    SNDFILE* const file = sf_open((folder / "tone").c_str(), SFM_WRITE, &info);
    sf_write_float(file, samples.data(), std::ssize(samples));
    sf_close(file);
    std::string bytes;
    ReadWholeFileToString(bytes, folder / "tone");
    return bytes;
}

std::string MakeMPEGFile(float seconds, size_t tagSize, float frequency) {
    std::string file = MakeToneFile({"MPEG", SF_FORMAT_MPEG | SF_FORMAT_MPEG_LAYER_III, 32000, 1}, seconds, frequency);
    file.replace(file.find("Xing"), 4, 4, '\0');
    std::string tag = {'I', 'D', '3', 4, 0, 0};
    for (const int shift : {21, 14, 7, 0}) tag += static_cast<char>(tagSize >> shift & 0x7F);
    return tag + std::string(tagSize, '\0') + file;
}

std::vector<float> GetSide(std::span<const float> mix, Side side, float fromSeconds) {
    std::vector<float> samples;
    for (size_t i = 2 * static_cast<size_t>(fromSeconds * kOutputRate) + side; i < mix.size(); i += 2)
        samples.push_back(mix[i]);
    return samples;
}

float MeasureLevel(std::span<const float> samples) {
    double sum = 0;
    for (const float sample : samples) sum += sample * sample;
    return static_cast<float>(std::sqrt(2 * sum / static_cast<double>(samples.size())));
}

float MeasureFrequency(std::span<const float> samples) {
    std::vector<float> crossings;
    for (size_t i = 1; i < samples.size(); ++i)
        if (samples[i - 1] < 0 && samples[i] >= 0)
            crossings.push_back(static_cast<float>(i) - samples[i] / (samples[i] - samples[i - 1]));
    return crossings.size() < 2
               ? 0
               : kOutputRate * static_cast<float>(crossings.size() - 1) / (crossings.back() - crossings.front());
}

float MeasureSharpestBend(std::span<const float> samples) {
    float sharpest = 0;
    for (size_t i = 2; i < samples.size(); ++i)
        sharpest = std::max(sharpest, std::abs(samples[i] - 2 * samples[i - 1] + samples[i - 2]));
    return sharpest;
}

} // namespace Tests
} // namespace Nuvak
