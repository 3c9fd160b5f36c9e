#include "Runtime/Camera/Camera.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Settings/TimeManager.h"
#include "Tests/Pictures.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

using Mountain = PlayerFixture;

TEST_F(Mountain, LooksAsItShouldWithinItsBudgetOfTriangles) {
    const DataFolder game;
    const ReportedMessages reported;
    StartPlayer(game);
    RunFrames();
    EXPECT_LT(GetGfxDevice().GetStats().primitives, 50'000);

    GetTimeManager().SetTimeScale(0); // holds the camera where it is put
    Camera::GetMain()->GetComponent<Transform>()->SetPosition({4300, 300, -900});
    RunFrames();
    EXPECT_LT(GetGfxDevice().GetStats().primitives, 50'000);
    Image picture = ReadPicture(1024, 768);
    picture.ReformatImage(256, 192, picture.format, BlitMode::ScaleFiltered);
    ExpectPicture(picture, "Tests/Game/Mountain.png");
    StopPlayer();
    EXPECT_THAT(reported.messages, testing::IsEmpty());
}
