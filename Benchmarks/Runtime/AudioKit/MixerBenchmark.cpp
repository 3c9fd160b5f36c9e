// A hundred moving voices beside a plain loop that resamples and adds the same samples, and the way to the speakers.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Pairs.h"
#include "Platform/Clock.h"
#include "Platform/SoundOutput.h"
#include "Runtime/AudioKit/Mixer.h"
#include "Runtime/AudioKit/Spatial.h"
#include "Runtime/Math/Random.h"

#include <semaphore>
#include <thread>
#include <utility>

using namespace Nuvak;

namespace {

constexpr size_t kFramesOfStep = kOutputRate / 30;
constexpr int kSteps = 30;

std::shared_ptr<const Sound> MakeNoise() {
    RandomGenerator random(1);
    std::vector<float> samples(2 * kOutputRate);
    for (float& sample : samples) sample = random.Range(-1, 1);
    return std::make_shared<Sound>(Sound{{kOutputRate, 1, std::ssize(samples)}, samples, nullptr});
}

/// Each voice circles the listener.
ChannelSettings GetSettings(size_t voice, int step) {
    const float angle = static_cast<float>(voice) + static_cast<float>(step) / 10;
    const Vector3f position = {std::cos(angle), 0, std::sin(angle) + 0.5f}, velocity = {-position.z, 0, position.x};
    return {.gains = GetDirectionGains({}, position, 0, 1) * 0.01f,
            .pitch = GetDopplerShift({}, position, velocity + position * 30, 1) + static_cast<float>(voice) / 200,
            .loops = true};
}

/// Straight lines between the samples, and settings that jump.
void MixPlainly(const std::vector<float>& samples, const ChannelSettings& settings, double& position,
                std::span<float> mix) {
    const auto last = static_cast<double>(samples.size() - 1);
    for (size_t i = 0; i < mix.size(); i += 2) {
        const auto index = static_cast<int>(position);
        const float sample = Lerp(samples[index], samples[index + 1], static_cast<float>(position - index));
        mix[i] += sample * settings.gains.leftToLeft;
        mix[i + 1] += sample * settings.gains.leftToRight;
        if ((position += settings.pitch) >= last) position -= last;
    }
}

void CompareVoices() {
    const std::shared_ptr<const Sound> sound = MakeNoise();
    Mixer mixer;
    std::vector<Channel> channels;
    for (size_t voice = 0; voice < Mixer::kChannelCount; ++voice)
        channels.emplace_back(mixer.Play(sound, GetSettings(voice, 0))).SetPaused(false);
    std::vector<double> positions(channels.size());
    std::vector<float> mix(2 * kFramesOfStep);

    size_t allocations = 0;
    const auto engine = [&] {
        const size_t before = GetAllocationCount();
        for (int step = 0; step < kSteps; ++step) {
            for (size_t voice = 0; voice < channels.size(); ++voice)
                channels[voice].SetSettings(GetSettings(voice, step));
            mixer.Render(mix);
        }
        allocations += GetAllocationCount() - before;
    };
    const auto bare = [&] {
        for (int step = 0; step < kSteps; ++step) {
            std::ranges::fill(mix, 0.0f);
            for (size_t voice = 0; voice < positions.size(); ++voice)
                MixPlainly(sound->samples, GetSettings(voice, step), positions[voice], mix);
            KeepResult(mix.data());
        }
    };
    ComparePairs("100 moving voices, a second", 1.5, 21, engine, bare);
    ReportFigure("Allocations while mixing", static_cast<double>(allocations), "");
}

/// Until the buffer that holds a sound's start has been played, on a device that takes buffers at a real one's pace.
void MeasureDelay() {
    setenv("SDL_AUDIODRIVER", "dummy", true);
    const std::shared_ptr<const Sound> sound = MakeNoise();
    Mixer mixer;
    std::counting_semaphore<> hasBegun(0);
    bool wasSilent = true;
    const SoundOutput output(kOutputRate, SoundOutput::kUsualBufferFrames, [&](std::span<float> samples) {
        mixer.Render(samples);
        const bool isSilent = samples.back() == 0;
        if (std::exchange(wasSilent, isSilent) && !isSilent) hasBegun.release();
    });
    while (mixer.GetClock() == 0) std::this_thread::yield(); // until it is open

    std::vector<double> delays;
    for (int i = 0; i < 30; ++i) {
        SleepSeconds(0.04 + i * 0.001);
        Channel channel;
        const double untilRendered = MillisecondsOf([&] {
            (channel = mixer.Play(sound, GetSettings(0, 0))).SetPaused(false);
            hasBegun.acquire();
        });
        delays.push_back(untilRendered + 1000.0 * SoundOutput::kUsualBufferFrames / kOutputRate);
    }
    ReportFigure("From Play to the device, median", Median(delays), "ms");
    ReportFigure("From Play to the device, longest", std::ranges::max(delays), "ms");
}

} // namespace

void BenchmarkMixer() {
    CompareVoices();
    MeasureDelay();
}
