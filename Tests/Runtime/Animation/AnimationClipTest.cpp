#include "Runtime/Animation/CompressedAnimationCurve.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/Math/Angles.h"
#include "Tests/Damage.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Animation/AnimationFixture.h"

using testing::ElementsAre;
using testing::HasSubstr;
using AnimationClipTest = AnimationFixture;

namespace {

const std::string kTumble = R"(
wrap: Loop
curves:
  .:
    rotation: {0: [0, 0, 0], 0.5: [20, 10, 0], 1: [0, 25, -10]}
    position: {0: [0, 0, 0], 1: [1, 2, 3]}
    Listener.Mood: {0: 0, 1: 1}
events: [{time: 0.5, call: OnText}]
)";

} // namespace

TEST(CompressedAnimationCurve, HasItsStoredForm) {
    const Quaternionf flat = {0, 0, 0, 0};
    QuaternionCurve rotation = {"Arm", {}};
    rotation.curve.SetKeys({{-0.5f, {0, 0, 0, 1}, flat, flat},
                            {0, {0, 0, 0, -1}, flat, flat},
                            {0.333f, {0.6f, -0.6f, 0.529f, 0}, flat, flat}});
    CompressedAnimationCurve packed = CompressRotationCurve(rotation);
    EXPECT_THAT(packed.m_Times.UnpackInts(3), ElementsAre(0, 50, 33));
    EXPECT_EQ(packed.m_Times.m_BitSize, 6);
    EXPECT_THAT(std::span(packed.m_Values.m_Data).first(4), ElementsAre(0xFB, 0xF7, 0xDF, 0x7F)); // 3, 255, 511, 511
    EXPECT_EQ(packed.m_Slopes.m_NumItems, 12u);

    const QuaternionCurve unpacked = DecompressRotationCurve(packed);
    EXPECT_EQ(unpacked.curve.GetRange(), (TimeRange{0, 0.83f}));
    for (int i = 0; i < 3; ++i)
        EXPECT_LT((unpacked.curve.GetKey(i).value - rotation.curve.GetKey(i).value).Length(), 0.006f);

    const ReportedMessages reported;
    packed.m_Values.m_NumItems = packed.m_Times.m_NumItems = 1'000'000'000;
    EXPECT_EQ(DecompressRotationCurve(packed).curve.GetKeyCount(), 0);
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("damaged")));
}

TEST_F(AnimationClipTest, APackedOnePlaysLikeThePlainOne) {
    StartFigure({{"Plain", kTumble}, {"Packed", kTumble + "compressed: true"}});
    const auto sample = [&](std::string_view name, float time) {
        SampleAnimation(*FindGameObject("Figure"), *GetAnimation().GetState(name)->GetClip(), time);
        return Find<Transform>("Figure").GetLocalRotation();
    };
    for (float time = 0; time < 2; time += 0.07f)
        EXPECT_LT((sample("Plain", time) - sample("Packed", time)).Length(), 0.006f);
    EXPECT_NE(sample("Plain", 0.3f), sample("Packed", 0.3f));
}

TEST_F(AnimationClipTest, DamagedOnesLeaveAFinitePose) {
    StartFigure({{"Plain", kTumble}, {"Packed", kTumble + "compressed: true"}});
    const SilentConsole silence;
    const NoHugeAllocations bound;
    const Transform& figure = Find<Transform>("Figure");
    for (const char* name : {"Plain", "Packed"}) {
        AnimationClip& clip = *GetAnimation().GetState(name)->GetClip();
        const std::vector<std::byte> bytes = WriteObjectToBuffer(clip);
        for (int round = 0; round < 1500; ++round) {
            const std::string damaged = Damage({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
            ReadObjectFromBuffer(clip, std::as_bytes(std::span(damaged)));
            clip.Awake(kAwakeLoaded);
            Restart(name);
            for (int frame = 0; frame < 3; ++frame) Advance(0.4);
            const Vector3f position = figure.GetLocalPosition();
            ASSERT_TRUE(std::isfinite(position.x + position.y + position.z + figure.GetLocalRotation().Length()));
        }
    }
}

TEST_F(AnimationClipTest, MistakesInItsTextAreNamed) {
    const std::pair<const char*, const char*> cases[] = {
        {"wrap: loop", "Walk.clip:1: There is no 'loop' here. Did you mean 'Loop'?"},
        {"curves:\n  Arm:\n    rotation: {0: [0, 0, 0]}", "Walk.clip:3: Expected two keys or more"},
        {"curves: {Arm: {rotation: {1: [0, 0, 0], 0: [0, 0, 1]}}}", "in the order of time"},
        {"curves: {Arm: {rotation: {soon: [0, 0, 0]}}}", "found 'soon'"},
        {"curves: {Arm: {rotation: 30}}", "[x, y, z]"},
        {"curves: {Arm: {rotatoin: [0, 0, 0]}}", "found 'rotatoin'"},
        {"curves: {Arm: {Light.m_Colour: [0, 0, 0, 1]}}", "Light has no 'm_Colour.r' to animate."},
        {"curves: {Arm: {Listener.Heard: 1}}", "Listener has no 'Heard' to animate."},
        {"compressed: true\ncurves: {Arm: {rotation: {between: Steps, 0: [0, 0, 0], 1: [0, 0, 9]}}}", "in steps"},
        {"events: [{time: 1}]", "An event has a time and a call."},
    };
    for (const auto& [text, message] : cases) {
        const auto build = [&] {
            DataFolder("BuildSettings: {levels: [Levels/A]}\n--- # Levels/A\nobjects: [A: {components: [Animation: "
                       "{m_Animation: Animations/Walk}]}]",
                       {}, {{"Animations/Walk.clip", text}});
        };
        EXPECT_THAT(build, testing::ThrowsMessage<std::runtime_error>(HasSubstr(message)));
    }
}
