#include "Runtime/Audio/AudioClip.h"
#include "Runtime/AudioKit/Encoder.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Text.h"
#include "Tests/Listening.h"
#include "Tests/SourceFolder.h"
#include "Tests/TemporaryFolder.h"
#include "Tools/Import/Importers.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class SoundImport : public testing::Test {
protected:
    std::string Write(const std::string& name, std::string_view bytes) const {
        WriteBufferToNewFile(bytes.data(), bytes.size(), m_Folder / name);
        return m_Folder / name;
    }

    /// Nothing when there are errors.
    std::vector<float> Import(const std::string& path) {
        m_Errors = {};
        const std::vector<Object*> objects = ImportFile(path, {}, m_Errors).objects;
        if (objects.empty()) return {};
        auto* const clip = static_cast<AudioClip*>(objects[0]);
        clip->AwakeOnLoadingThread();
        const std::vector<float> samples = clip->GetSound()->samples;
        Object::DeleteObject(clip);
        return samples;
    }
    std::vector<float> Follow(std::string_view recipe) { return Import(Write("Test.sound", recipe)); }

    static std::span<const float> GetPiece(const std::vector<float>& samples, float from, float to) {
        return std::span(samples).subspan(static_cast<size_t>(from * kOutputRate),
                                          static_cast<size_t>((to - from) * kOutputRate));
    }

    TemporaryFolder m_Folder;
    ContentErrors m_Errors;
};

} // namespace

TEST_F(SoundImport, NotesHaveTheirPitchesAndTimes) {
    Write("Pipe.sound", "{tone: Concert, attack: 0.01, names: {Concert: 300}}");
    const std::vector<float> tune = Follow(R"(
length: 1.3
names: {Concert: 440, Opening: A4 - | . F#3}
notes: [Opening, Bb5 -]
step: 0.2
release: 0
instrument: {like: Pipe})");
    ASSERT_EQ(tune.size(), 57330);
    EXPECT_NEAR(MeasureFrequency(GetPiece(tune, 0.02f, 0.38f)), 440, 0.1f);
    EXPECT_LT(MeasureLevel(GetPiece(tune, 0.45f, 0.59f)), 0.001f);
    EXPECT_NEAR(MeasureFrequency(GetPiece(tune, 0.62f, 0.78f)), 185, 0.1f);
    EXPECT_NEAR(MeasureFrequency(GetPiece(tune, 0.85f, 1.18f)), 932.3f, 0.1f);
    EXPECT_NEAR(std::ranges::max(tune), 0.7f, 0.01f);
    EXPECT_LT(MeasureSharpestBend(GetPiece(tune, 0.1f, 0.8f)), 0.005f);
}

TEST_F(SoundImport, ATuneNeitherDriftsNorOutlastsItsSteps) {
    // At 22,050 frames a second, no step here has a whole number of them.
    const std::pair<const char*, const char*> kTunes[] = {{"0.5", "0.25"}, {"0.1", "0.05"}, {"0.53", "0.265"}};
    for (const auto& [length, step] : kTunes) {
        Follow(FormatString("{kind: music, length: %s, notes: A4 A4, step: %s, release: 0, instrument: {tone: 440}}",
                            length, step));
        EXPECT_THAT(m_Errors.GetMessages(), testing::IsEmpty()) << length;
    }

    constexpr int kRests = 1999;
    std::string notes;
    for (int i = 0; i < kRests; ++i) notes += ". ";
    const std::vector<float> late =
        Follow("{length: 21, notes: " + notes + "A4, step: 0.010012, release: 0, instrument: {tone: 440}}");
    const auto start = std::ranges::find_if(late, [](float sample) { return sample != 0; }) - late.begin();
    EXPECT_NEAR(static_cast<double>(start) / kOutputRate, kRests * 0.010012 + 0.004, 0.0041);
}

TEST_F(SoundImport, CurvesDecaysAndLoopsDoWhatTheySay) {
    const std::vector<float> sweep = Follow("{tone: [[0, 100], [0.5, 300]], pitch: 2}");
    EXPECT_NEAR(MeasureFrequency(GetPiece(sweep, 0.2f, 0.3f)), 400, 3);
    EXPECT_NEAR(MeasureFrequency(GetPiece(sweep, 0.6f, 0.9f)), 600, 0.1f);

    const std::vector<float> ring = Follow("ring: [[500, 1, 1.5]]");
    EXPECT_NEAR(MeasureLevel(GetPiece(ring, 0.6f, 0.7f)) / MeasureLevel(GetPiece(ring, 0.1f, 0.2f)), 0.1f, 0.002f);

    std::vector<float> loop = Follow("{tone: 440.3, length: 0.5, loop: 0.1}");
    ASSERT_EQ(loop.size(), kOutputRate / 2);
    std::ranges::rotate(loop, loop.begin() + kOutputRate / 4);
    EXPECT_LT(MeasureSharpestBend(loop), 0.004f);
}

TEST_F(SoundImport, MistakesAreNamedWithTheirLines) {
    const std::pair<const char*, const char*> kCases[] = {
        {"tone: 440\nlowpas: 100", ":2: There is no 'lowpas' here. Did you mean 'lowpass'?"},
        {"length: 1", "This part has no source."},
        {"tone: 440\nlength: 1e5", ":2: Expected a number from 0 to 300."},
        {"tone: [[1, 440], [0.5, 220]]", "This point comes before the last one."},
        {"parts: [{noise: white, at: 2}]", "This part begins after the end."},
        {"like: Test", "This part stands within itself."},
        {"like: Nothing", "There is no sound 'Nothing'."},
        {"{notes: A4 H4, step: 0.1, release: 0, instrument: {tone: 440}}", "found 'H4'"},
        {"{notes: A4 - | A4, step: 0.1, release: 0, instrument: {tone: 440}}", "Bar 2 has 1 steps, not 2."},
        {"{notes: A4 - -, step: 0.5, release: 0, instrument: {tone: 440}}", "These notes go on after the end."}};
    for (const auto& [recipe, message] : kCases) {
        EXPECT_TRUE(Follow(recipe).empty());
        EXPECT_THAT(m_Errors.GetMessages(), ElementsAre(HasSubstr(message)));
    }
}

TEST_F(SoundImport, AFileIsTakenOnlyIfItCanBePlayed) {
    const std::vector<uint8_t> bytes = EncodeWave(MakeSine(440, 0.1f), 1, kOutputRate);
    const std::string file(bytes.begin(), bytes.end());
    EXPECT_NEAR(MeasureLevel(Import(Write("Tone.wav", file))), kToneLevel, 0.001f);
    EXPECT_NEAR(MeasureLevel(GetPiece(Import(Write("Tone.mp3", MakeMPEGFile(0.5f, 0))), 0.2f, 0.4f)), kToneLevel,
                0.015f);
    Import(Write("Tone.wav", file.substr(0, 1000)));
    EXPECT_THAT(m_Errors.GetMessages(),
                ElementsAre(HasSubstr("Tone.wav: This sound can't be read: The file is cut off.")));
}

TEST_F(SoundImport, TheEngineRunsOnAtTheLevelItHasRisenTo) {
    if (!IsDirectory(GetSourceFolder() + "/Content/Sounds/Bike")) GTEST_SKIP() << "This game has no bikes";
    for (const std::string bike : {"Scrambler", "Cruiser"}) {
        const std::string path = GetSourceFolder() + "/Content/Sounds/Bike/" + bike;
        const float held = MeasureLevel(Import(path + "Held.sound"));
        EXPECT_NEAR(MeasureLevel(GetPiece(Import(path + "Up.sound"), 1.2f, 1.44f)) / held, 1, 0.15f) << bike;
        EXPECT_NEAR(MeasureLevel(GetPiece(Import(path + "Down.sound"), 0, 0.1f)) / held, 0.85f, 0.2f) << bike;
    }
}
