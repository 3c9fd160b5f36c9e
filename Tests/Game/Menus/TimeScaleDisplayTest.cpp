#include "Game/Menus/TimeScaleDisplay.h"

#include "Runtime/GUI/GUIText.h"
#include "Tests/PlayerFixture.h"

using TimeScaleReadout = PlayerFixture;

TEST_F(TimeScaleReadout, ShowsTheFramesOfARealSecondAfterEachInterval) {
    StartPlayer(R"(
BuildSettings: {levels: [Levels/First]}
--- # Levels/First
objects: [Readout: {components: [GUIText, TimeScaleDisplay]}]
)");
    const Ref<GUIText> text = Script::GetComponent<GUIText>(FindGameObject("Readout"));
    RunFrames(20);
    EXPECT_NEAR(Convert::ToFloat(text->GetText()), 30, 2) << "The first frames have times of their own";

    Time::SetTimeScale(0.5f);
    RunFrames(15);
    text->SetText("");
    while (text->GetText().empty()) RunFrames();
    text->SetText("");
    RunFrames(28);
    EXPECT_EQ(text->GetText(), "") << "Half a second of the game is now 30 frames";
    RunFrames(3);
    EXPECT_EQ(text->GetText(), "30");
}
