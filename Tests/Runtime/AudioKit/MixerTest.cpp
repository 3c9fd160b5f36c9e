// Also runs under the thread sanitiser.

#include "Runtime/AudioKit/Mixer.h"

#include "Platform/Clock.h"
#include "Runtime/AudioKit/Encoder.h"
#include "Tests/Damage.h"
#include "Tests/Listening.h"

#include <gmock/gmock.h>
#include <sanitizer/lsan_interface.h>
#include <sndfile.h>

namespace {

constexpr ChannelSettings kOnTheLeft = {.gains = {.leftToLeft = 1}};
constexpr ChannelSettings kLoopOnTheLeft = {.gains = {.leftToLeft = 1}, .loops = true};
constexpr auto kWaysToLoad = {&DecodeSound, &OpenStreamedSound};

constexpr FileKind kFileKinds[] = {{"WAV", SF_FORMAT_WAV | SF_FORMAT_PCM_16, 44100, 1},
                                   {"WAV of 8 bits", SF_FORMAT_WAV | SF_FORMAT_PCM_U8, 8000, 1},
                                   {"WAV of floats", SF_FORMAT_WAV | SF_FORMAT_FLOAT, 96000, 2},
                                   {"WAV of six channels", SF_FORMAT_WAV | SF_FORMAT_PCM_24, 48000, 6},
                                   {"AIFF", SF_FORMAT_AIFF | SF_FORMAT_PCM_16, 22050, 2},
                                   {"Ogg", SF_FORMAT_OGG | SF_FORMAT_VORBIS, 48000, 2},
                                   {"MPEG", SF_FORMAT_MPEG | SF_FORMAT_MPEG_LAYER_III, 32000, 1}};

/// One pattern that plays one note of a looped wave of 32 samples, at 8,287 of them a second.
std::string MakeTrackerFile() {
    std::string bytes(1084 + 1024, '\0');
    bytes.replace(42, 8, {0, 16, 0, 64, 0, 0, 0, 16}); // length, tuning, volume, loop
    bytes[950] = 1;                                    // patterns
    bytes.replace(1080, 8, "M.K.\x01\xAC\x10\x00", 8);
    for (const float sample : MakeSine(1, 1, 32)) bytes += static_cast<char>(sample * 200);
    return bytes;
}

std::shared_ptr<SoundData> ToData(const std::string& bytes) {
    return MakeMemorySoundData({bytes.begin(), bytes.end()});
}
std::shared_ptr<SoundData> MakeTone(float frequency, float seconds = 0.2f) {
    return MakeMemorySoundData(EncodeWave(MakeSine(frequency, seconds), 1, kOutputRate));
}

/// Only its beginning is there until the test says otherwise.
struct SlowDownload : SoundData {
    explicit SlowDownload(std::shared_ptr<SoundData> data) : whole(std::move(data)) {}

    size_t GetSize() const override { return whole->GetSize(); }
    size_t GetArrivedSize() const override { return arrived; }
    size_t Read(size_t position, void* buffer, size_t size) const override {
        return whole->Read(position, buffer, std::min(size, arrived - std::min<size_t>(position, arrived)));
    }

    std::shared_ptr<SoundData> whole;
    std::atomic<size_t> arrived = 2 * kDownloadLead;
};

class Mixing : public testing::Test {
protected:
    Channel Play(std::shared_ptr<const Sound> sound, const ChannelSettings& settings) {
        Channel channel = m_Mixer.Play(std::move(sound), settings);
        channel.SetPaused(false);
        return channel;
    }

    /// The left side, which is also added to all that was heard.
    std::vector<float> Listen(float seconds) {
        std::vector<float> mix(2 * static_cast<size_t>(seconds * kOutputRate));
        m_Mixer.RenderOffline(mix);
        const std::vector<float> left = GetSide(mix, kLeft);
        m_Heard.insert(m_Heard.end(), left.begin(), left.end());
        return left;
    }

    /// Once it has settled.
    static std::span<const float> GetLast(const std::vector<float>& heard) {
        return std::span(heard).last(heard.size() / 2);
    }

    Mixer m_Mixer;
    std::vector<float> m_Heard;
};

} // namespace

TEST_F(Mixing, AToneKeepsPitchLevelAndLengthInEveryFormat) {
    for (const FileKind& kind : kFileKinds)
        for (const auto load : kWaysToLoad) {
            SCOPED_TRACE(kind.name);
            const Channel channel = Play(load(ToData(MakeToneFile(kind, 0.5f))), kOnTheLeft);
            Listen(0.1f);
            const std::vector<float> heard = Listen(0.38f);
            EXPECT_NEAR(MeasureFrequency(heard), 441, 0.2f);
            EXPECT_NEAR(MeasureLevel(heard), kToneLevel, 0.015f);
            EXPECT_TRUE(channel);
            Listen(0.04f);
            EXPECT_FALSE(channel);
        }
    for (const auto load : kWaysToLoad) {
        const Channel channel = Play(load(ToData(MakeTrackerFile())), kOnTheLeft);
        Listen(0.1f);
        EXPECT_NEAR(MeasureFrequency(Listen(0.3f)), 8287.0f / 32, 1);
    }
}

TEST_F(Mixing, NothingClicks) {
    for (const auto load : kWaysToLoad) {
        Channel channel = Play(load(MakeTone(440, 0.05f)), kLoopOnTheLeft);
        Listen(2); // a stream goes round its ring
        for (const auto& [gain, pitch] : {std::pair(0.1f, 1.0f), {1, 0.5f}, {0, 1.2f}, {0.8f, 0.9f}}) {
            channel.SetSettings({.gains = {.leftToLeft = gain}, .pitch = pitch, .loops = true});
            Listen(0.033f);
        }
        for (const bool isOn : {true, false}) channel.SetPaused(isOn), Listen(0.033f);
        for (const bool isOn : {true, false}) m_Mixer.SetHeld(isOn), Listen(0.033f);
        for (const float volume : {0.0f, 1.0f}) m_Mixer.SetVolume(volume), Listen(0.033f);
        channel.SetFrame(1234);
        EXPECT_GT(MeasureLevel(Listen(0.1f)), 0.3f);
        channel = {};
        Listen(0.033f);
    }
    EXPECT_LT(MeasureSharpestBend(m_Heard), 0.012f) << "A step of the pitch bends it by 0.01, a cut by up to 0.5.";
}

TEST_F(Mixing, EffectsComeAndGoWithoutAClick) {
    ChannelGroup group(m_Mixer);
    Channel channel = Play(DecodeSound(MakeTone(440)), kLoopOnTheLeft);
    channel.SetGroup(&group);
    Listen(0.1f);
    auto muffler = std::make_unique<PassEffect>();
    muffler->Set(Biquad::kLowPass, {.cutoff = 440});
    group.AddEffect(*muffler);
    EXPECT_NEAR(MeasureLevel(GetLast(Listen(0.1f))), 0.707f * kToneLevel, 0.01f);
    for (const bool isBypassed : {true, false, true, false}) {
        {
            const auto lock = m_Mixer.Lock();
            muffler->isBypassed = isBypassed;
        }
        EXPECT_NEAR(MeasureLevel(GetLast(Listen(0.1f))), (isBypassed ? 1 : 0.707f) * kToneLevel, 0.01f);
    }
    m_Mixer.Release(std::move(muffler));
    for (int frame = 0; frame < 3; ++frame) {
        m_Mixer.FreeReleasedEffects();
        Listen(0.033f);
    }
    EXPECT_NEAR(MeasureLevel(Listen(0.1f)), kToneLevel, 0.01f);
    EXPECT_LT(MeasureSharpestBend(m_Heard), 0.012f);
}

TEST(ReverbEffect, SoundsTheSameHoweverOftenItWasSet) {
    const auto listen = [](int times) {
        ReverbEffect hall;
        for (int i = 0; i < times; ++i) hall.Set({.room = 0, .roomHF = 0}, -10000);
        std::vector<float> mix = MakeSine(440, 0.2f);
        mix.resize(mix.size() / (2 * kBlockFrames) * (2 * kBlockFrames));
        for (size_t i = 0; i < mix.size(); i += 2 * kBlockFrames)
            hall.Process(std::span(mix).subspan(i, 2 * kBlockFrames));
        return mix;
    };
    const std::vector<float> once = listen(1);
    EXPECT_GT(MeasureLevel(once), 0.01f);
    for (const int times : {2, 3, 4}) EXPECT_EQ(listen(times), once) << times;
}

TEST_F(Mixing, ASoundsTimeGoesOnEvenlyWhileABufferPlays) {
    DrivenClock clock;
    constexpr int kBufferFrames = 2 * kBlockFrames;
    const Channel channel = Play(DecodeSound(MakeTone(440)), {.gains = {.leftToLeft = 1}, .pitch = 0.5f});
    std::vector<float> buffer(2 * kBufferFrames);
    for (int start = 0; start < 4 * kBufferFrames; start += kBufferFrames) {
        m_Mixer.Render(buffer);
        for (const int played : {0, kBufferFrames / 4, kBufferFrames}) {
            const double seconds = static_cast<double>(start + played) / kOutputRate;
            clock.Advance(seconds - MonotonicSeconds());
            EXPECT_NEAR(channel.GetFrame(), (start + played) / 2, 1);
        }
    }
    clock.Advance(1);
    EXPECT_EQ(channel.GetFrame(), 2 * kBufferFrames) << "The speakers are late.";
}

TEST_F(Mixing, TheLeastImportantGiveWayAndTheSumNeverClips) {
    const std::shared_ptr<const Sound> tone = DecodeSound(MakeTone(440));
    std::vector<Channel> channels;
    for (size_t i = 0; i < Mixer::kChannelCount; ++i)
        channels.push_back(Play(tone, {.gains = {.leftToLeft = i == 20 ? 0.5f : 1}, .priority = i == 70 ? 200 : 128}));
    EXPECT_FALSE(Play(tone, {.gains = {.leftToLeft = 1}, .priority = 201}));

    for (const size_t loser : {70, 20, 0}) { // by priority, then by level, then by age
        channels.push_back(Play(tone, kOnTheLeft));
        EXPECT_FALSE(channels[loser]);
    }
    EXPECT_EQ(std::ranges::count(channels, true, &Channel::operator bool), Mixer::kChannelCount);
    EXPECT_THAT(std::ranges::max(Listen(0.1f)), testing::FloatNear(0.95f, 0.05f));
}

TEST_F(Mixing, AStreamThatOutrunsItsDownloadWaitsForIt) {
    const auto download = std::make_shared<SlowDownload>(MakeTone(440, 2));
    const Channel channel = Play(OpenStreamedSound(download), kOnTheLeft);
    EXPECT_NEAR(MeasureLevel(Listen(0.5f)), kToneLevel, 0.01f);
    Listen(2);
    EXPECT_EQ(MeasureLevel(Listen(0.1f)), 0);

    download->arrived = download->GetSize();
    EXPECT_NEAR(MeasureLevel(Listen(1)), kToneLevel, 0.01f);
    EXPECT_LT(MeasureSharpestBend(m_Heard), 0.012f);
}

TEST_F(Mixing, ASlowDownloadPausesForLongRatherThanOften) {
    constexpr float kStep = 0.01f;
    const auto download = std::make_shared<SlowDownload>(MakeTone(440, 10));
    const Channel channel = Play(OpenStreamedSound(download), kOnTheLeft);
    int stops = 0;
    bool wasHeard = false;
    for (float seconds = 0; seconds < 8; seconds += kStep) {
        download->arrived += static_cast<size_t>(kStep * kOutputRate); // half of its bytes
        const bool isHeard = MeasureLevel(Listen(kStep)) > 0.1f;
        stops += wasHeard && !isHeard;
        wasHeard = isHeard;
    }
    EXPECT_THAT(stops, testing::AllOf(testing::Ge(1), testing::Le(6)));
}

TEST_F(Mixing, AnMPEGFileThatHidesItsLengthPlaysToItsEndOnceItHasArrived) {
    constexpr float kSeconds = 60;
    const std::string file = MakeMPEGFile(kSeconds, 1000);
    for (const auto load : kWaysToLoad) {
        const SoundFormat format = load(ToData(file))->format;
        EXPECT_NEAR(static_cast<float>(format.frames) / static_cast<float>(format.sampleRate), kSeconds, 0.15f);
    }
    EXPECT_THROW(OpenStreamedSound(std::make_shared<SlowDownload>(ToData(file))), SoundError);

    const std::string honest = MakeToneFile({"MPEG", SF_FORMAT_MPEG | SF_FORMAT_MPEG_LAYER_III, 32000, 1}, kSeconds);
    const Channel channel = Play(OpenStreamedSound(std::make_shared<SlowDownload>(ToData(honest))), kOnTheLeft);
    Listen(0.2f);
    EXPECT_NEAR(MeasureLevel(Listen(0.5f)), kToneLevel, 0.015f);
}

TEST_F(Mixing, ADownloadWhoseEndGivesItOtherChannelsIsRefused) {
    std::string file = MakeToneFile({"AIFF", SF_FORMAT_AIFF | SF_FORMAT_PCM_16, kOutputRate, 2}, 1);
    constexpr size_t kFormatSize = 26, kChannels = 9;
    std::string format = file.substr(file.find("COMM"), kFormatSize);
    format[kChannels] = 1;
    file += format;

    const auto download = std::make_shared<SlowDownload>(ToData(file));
    const std::shared_ptr<const Sound> sound = OpenStreamedSound(download);
    download->arrived = download->GetSize();
    const SilentConsole silence;
    EXPECT_FALSE(m_Mixer.Play(sound, kOnTheLeft));
}

TEST_F(Mixing, DamagedFilesAreRefusedOrPlayedSafely) {
#ifdef __SANITIZE_ADDRESS__
    const __lsan::ScopedDisabler leaks; // libsndfile loses 6 KB for each Ogg file whose header is damaged
#endif
    const SilentConsole silence;
    std::vector<std::string> files = {MakeTrackerFile()};
    for (const FileKind& kind : kFileKinds) {
        const std::string& file = files.emplace_back(MakeToneFile(kind, 0.3f));
        EXPECT_THROW(DecodeSound(ToData(file.substr(0, file.size() / 2))), SoundError) << kind.name;
    }
    EXPECT_THROW(DecodeSound(ToData("")), SoundError);

    for (const std::string& file : files)
        for (int i = 0; i < 12; ++i) try {
                constexpr size_t kHeaderSize = 64;
                const std::string damaged =
                    i < 6 ? Damage(file) : Damage(file.substr(0, kHeaderSize)) + file.substr(kHeaderSize);
                const Channel channel = Play(kWaysToLoad.begin()[i % 2](ToData(damaged)), kLoopOnTheLeft);
                Listen(0.02f);
            } catch (const SoundError&) {
            }
    EXPECT_TRUE(std::ranges::all_of(m_Heard, [](float sample) { return std::abs(sample) <= 1; }));
}
