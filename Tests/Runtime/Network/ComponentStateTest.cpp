#include "Runtime/Network/ComponentState.h"
#include "Tests/Runtime/Animation/AnimationFixture.h"

using ComponentState = AnimationFixture;

TEST_F(ComponentState, OthersSeeTheClipThatPlays) {
    StartFigure({{"Bow", "wrap: Loop"}, {"Run", "curves: {.: {position: [0, 0, 0]}}"}, {"Walk", "wrap: Loop"}}, "", R"(
  - Twin:
      components:
        - Animation:
            m_Animation: Animations/Walk
            m_Animations: [Animations/Bow, Animations/Run, Animations/Walk])");
    const auto getClipOfTwin = [] {
        BitWriter message;
        BitStream sent(message);
        SerializeComponent(GetAnimation(), sent, {});
        BitStream received(message.GetReader());
        SerializeComponent(Find<Animation>("Twin"), received, {});
        std::string playing;
        for (const std::string name : {"Bow", "Run", "Walk"})
            if (Find<Animation>("Twin").GetState(name)->GetEnabled()) playing += name;
        return playing;
    };
    Animation& figure = GetAnimation();
    figure.Play(*figure.GetState("Run")); // which the figure has yet to show, while its twin walks
    EXPECT_EQ(getClipOfTwin(), "Run");
    figure.Play(*figure.GetState("Walk"), PlayMode::Queued);
    RunFrames(15);
    EXPECT_EQ(getClipOfTwin(), "Run");
    RunFrames(30);
    EXPECT_EQ(getClipOfTwin(), "Walk");
}
