#include "NuvakEngine/Application.h"
#include "Platform/Folders.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Images/ImageFile.h"
#include "Runtime/Utilities/File.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <cstdlib>

using ScreenshotTest = PlayerFixture;

TEST_F(ScreenshotTest, TheLastRequestOfAFrameGetsItsPictureWithoutAlpha) {
    const TemporaryFolder home;
    setenv("XDG_DATA_HOME", home.GetPath().c_str(), true);
    StartPlayer(R"(
BuildSettings: {levels: [Levels/First]}
PlayerSettings: {defaultScreenWidth: 320, defaultScreenHeight: 240, defaultScreenOrientation: 3}
--- # Levels/First
objects: [Bike]
)");
    RunFrames(2);
    GetGfxDevice().Clear(kClearAllBuffers, {1, 0, 1, 0});
    Application::CaptureScreenshot("First.png");
    Application::CaptureScreenshot("Second.png");
    RunFrames(1);

    EXPECT_FALSE(IsRegularFile(GetDocumentsPath() + "/First.png"));
    std::string file;
    Image picture;
    ASSERT_TRUE(ReadWholeFileToString(file, GetDocumentsPath() + "/Second.png"));
    ASSERT_TRUE(DecodeImageFile({reinterpret_cast<const uint8_t*>(file.data()), file.size()}, picture));
    EXPECT_EQ(picture.width, 320);
    EXPECT_EQ(picture.height, 240);
    EXPECT_THAT(std::vector(picture.pixels, picture.pixels + 4), testing::ElementsAre(255, 255, 0, 255));

    const ReportedMessages reported;
    Application::CaptureScreenshot("No folder/Third.png");
    RunFrames(2);
    EXPECT_THAT(reported.messages, testing::Contains("Failed to store screen shot").Times(1));
}
