#include "Tools/Import/Synthesis.h"

#include <algorithm>
#include <array>
#include <numbers>
#include <numeric>
#include <utility>

namespace Nuvak {

namespace {

constexpr float kHighestFrequency = 0.45f;

/// What a level is multiplied by in each frame, to lose 60 dB in so many.
double GetDecayFactor(float frames) { return std::pow(0.001, 1 / std::max<double>(frames, 1)); }

float Ease(float share) { return share * share * (3 - 2 * share); }
float GetShare(size_t part, size_t whole) { return static_cast<float>(part) / static_cast<float>(whole); }

/// One way of a sound through a hall and back.
class EchoPath {
public:
    EchoPath(float frames, float decayFrames)
        : m_Samples(static_cast<size_t>(frames)),
          m_Gain(static_cast<float>(std::pow(GetDecayFactor(decayFrames), frames))) {}

    float GetEcho() const { return m_Samples[m_Position]; }
    void Send(float sample) {
        constexpr float kBrightness = 0.7f, kAboveDenormals = 1e-18f;
        m_Dulled += (sample - m_Dulled) * kBrightness + kAboveDenormals;
        m_Samples[m_Position] = m_Dulled * m_Gain;
        if (++m_Position == m_Samples.size()) m_Position = 0;
    }

private:
    Signal m_Samples;
    size_t m_Position = 0;
    float m_Gain, m_Dulled = 0;
};

} // namespace

Signal MakeTone(const Signal& frequency, std::span<const float> harmonics) {
    constexpr size_t kTableSize = 1024;
    const float highest = std::ranges::max(frequency);
    Signal table(kTableSize + 1);
    for (size_t i = 0; i < harmonics.size() && highest * static_cast<float>(i + 1) < kHighestFrequency; ++i)
        AddRinging(table, GetShare(i + 1, kTableSize), harmonics[i], kInfinity);

    Signal tone = frequency;
    uint32_t phase = 0; // ten bits for the table's index, the rest for what lies between
    for (float& sample : tone) {
        phase += static_cast<uint32_t>(std::clamp(sample, 0.0f, kHighestFrequency) * 0x1p32f);
        sample = Lerp(table[phase >> 22], table[(phase >> 22) + 1], static_cast<float>(phase << 10) * 0x1p-32f);
    }
    return tone;
}

Signal MakeNoise(size_t frames, RandomGenerator& random) {
    Signal noise(frames);
    for (float& sample : noise) sample = random.Range(-1, 1);
    return noise;
}

Signal MakePulses(const Signal& frequency, std::span<const float> pattern, float jitter, RandomGenerator& random) {
    Signal pulses(frequency.size());
    double periods = 0, next = 0;
    for (size_t i = 0, count = 0; i < pulses.size(); periods += frequency[i++]) {
        if (periods < next) continue;
        pulses[i] = pattern[count % pattern.size()] * std::pow(random.GetFloat(), 2 * jitter);
        next = static_cast<double>(++count) + jitter * random.Range(-0.5f, 0.5f);
    }
    return pulses;
}

Signal MakeDrift(size_t frames, float frequency, RandomGenerator& random) {
    Signal drift(frames);
    float from = 0, to = random.Range(-1, 1), share = 1;
    for (float& sample : drift) {
        if ((share += frequency) >= 1) share = 0, from = to, to = random.Range(-1, 1);
        sample = Lerp(from, to, Ease(share));
    }
    return drift;
}

void AddRinging(Signal& signal, float frequency, float level, float decayFrames) {
    if (frequency >= kHighestFrequency) return;
    const double angle = 2 * std::numbers::pi * frequency, factor = GetDecayFactor(decayFrames);
    const double ofLast = 2 * factor * std::cos(angle), ofOneBefore = factor * factor;
    const float audibleFrames = std::clamp(1.5f * decayFrames, 0.0f, static_cast<float>(signal.size()));
    double value = 0, last = -level * std::sin(angle) / factor;
    for (float& sample : std::span(signal).first(static_cast<size_t>(audibleFrames))) {
        sample += static_cast<float>(value);
        last = std::exchange(value, ofLast * value - ofOneBefore * last);
    }
}

void AddSignal(Signal& to, const Signal& from, size_t start, float level) {
    if (start >= to.size()) return;
    const float* next = from.data();
    for (float& sample : std::span(to).subspan(start, std::min(from.size(), to.size() - start)))
        sample += *next++ * level;
}

void Multiply(Signal& signal, const Signal& factors) {
    std::ranges::transform(signal, factors, signal.begin(), std::multiplies());
}

void Filter(Signal& signal, Biquad::Kind kind, const Signal& frequency, float quality) {
    constexpr size_t kFramesPerTuning = 16;
    Biquad filter;
    float tuned = -1;
    for (size_t i = 0; i < signal.size(); ++i) {
        if (i % kFramesPerTuning == 0 && frequency[i] != tuned)
            filter.Tune(std::max(tuned = frequency[i], 0.0f), quality);
        signal[i] = filter.Process(signal[i], kind);
    }
}

void Normalize(Signal& signal, float peak) {
    constexpr float kSilent = 1e-9f;
    float loudest = 0;
    for (const float sample : signal) loudest = std::max(loudest, std::abs(sample));
    if (loudest < kSilent) return;
    const float factor = peak / loudest;
    for (float& sample : signal) sample *= factor;
}

void Decay(Signal& signal, float frames) {
    constexpr double kInaudible = 1e-6;
    const double factor = GetDecayFactor(frames);
    double level = 1;
    for (float& sample : signal) {
        sample *= static_cast<float>(level);
        level = level > kInaudible ? level * factor : 0;
    }
}

void FadeIn(Signal& signal, size_t frames) {
    for (size_t i = 0; i < std::min(frames, signal.size()); ++i) signal[i] *= Ease(GetShare(i, frames));
}

void FadeOut(Signal& signal, size_t frames) {
    for (size_t i = 0; i < std::min(frames, signal.size()); ++i)
        signal[signal.size() - 1 - i] *= Ease(GetShare(i, frames));
}

void CloseLoop(Signal& signal, size_t overlap) {
    overlap = std::min(overlap, signal.size() / 2);
    const std::span head = std::span(signal).first(overlap), tail = std::span(signal).last(overlap);

    // Ends that are alike add up by their levels, others by their power. Either way the blend must not get quieter.
    const auto dot = [](auto a, auto b) { return std::inner_product(a.begin(), a.end(), b.begin(), 1e-9f); };
    const float likeness = std::max(dot(head, tail) / std::sqrt(dot(head, head) * dot(tail, tail)), 0.0f);
    for (size_t i = 0; i < overlap; ++i) {
        const float in = GetShare(i, overlap), out = 1 - in;
        head[i] = (head[i] * in + tail[i] * out) / std::sqrt(in * in + out * out + 2 * likeness * in * out);
    }
    signal.resize(signal.size() - overlap);
}

Signal PlayInHall(const Signal& signal, int sampleRate, float seconds, float level, int channels) {
    // Paths of unrelated lengths, each of which feeds all the others: the echoes soon lie too close to be told apart.
    constexpr std::array kPathSeconds = {0.0313f, 0.0419f, 0.0533f, 0.0671f, 0.0797f, 0.0971f};
    const auto rate = static_cast<float>(sampleRate);
    std::vector<EchoPath> paths;
    for (const float path : kPathSeconds) paths.emplace_back(path * rate, seconds * rate);

    Signal heard(signal.size() * static_cast<size_t>(channels));
    float* next = heard.data();
    for (const float sample : signal) {
        const auto [a, b, c, d, e, f] = std::array{paths[0].GetEcho(), paths[1].GetEcho(), paths[2].GetEcho(),
                                                   paths[3].GetEcho(), paths[4].GetEcho(), paths[5].GetEcho()};
        const float shared = sample - (a + b + c + d + e + f) * (2.0f / kPathSeconds.size());
        float before = f;
        for (EchoPath& path : paths) path.Send(std::exchange(before, path.GetEcho()) + shared);
        *next++ = sample + (a - c + f) * level;
        if (channels == 2) *next++ = sample + (b + d - e) * level;
    }
    return heard;
}

} // namespace Nuvak
