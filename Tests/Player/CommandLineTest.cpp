#include "Player/CommandLine.h"

#include "Platform/PlayerPrefs.h"
#include "Runtime/AudioKit/Sound.h"
#include "Runtime/Scripting/SendMessageQueue.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Tests/OffscreenWindow.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Engine/Actor.h"

#include <gmock/gmock.h>

#include <fstream>

using testing::HasSubstr;

namespace {

class CommandLine : public Stage, public testing::Test {
protected:
    CommandLine() {
        UseOffscreenDriver();
        const OffscreenWindow window; // keeps the driver mapped
    }

    std::string WriteFile(const std::string& name, std::string_view text) const {
        std::ofstream(m_Data / name) << text;
        return m_Data / name;
    }

    DataFolder m_Data{R"(
BuildSettings: {levels: [Levels/Menu, Levels/Ride, Levels/Traps]}
PlayerSettings: {defaultScreenWidth: 96, defaultScreenHeight: 64, defaultScreenOrientation: 3}
--- # Levels/Menu
objects:
  - Music: {components: [Actor]}
  - Button: {components: [Actor]}
--- # Levels/Ride
objects:
  - Bike: {components: [Actor]}
--- # Levels/Traps
objects:
  - Bomb: {components: [Actor]}
)"};
};

} // namespace

TEST_F(CommandLine, PlaysARecordedRun) {
    notesUpdates = false;
    const auto noteFrame = [](Actor& actor) {
        actor.Hear("in frame " + std::to_string(GetTimeManager().GetFrameCount()));
    };
    parts["Music.Awake"] = [](Actor& music) { Script::DontDestroyOnLoad(music); };
    parts["Button.Update"] = [](Actor&) {
        if (Input::GetTouchCount() == 0 || Input::GetTouch(0).phase != kTouchEnded) return;
        EXPECT_EQ(Input::GetTouch(0).position, (Vector2{10, 56}));
        Script::GetComponent<Actor>(Script::Find("Music"))
            ->HearAfter(Application::LoadLevel("Ride", {.inBackground = true}), "loaded");
    };
    parts["Bike.Update"] = [](Actor& bike) {
        if (Input::GetKeyDown("t")) Application::LoadLevel("Traps", {.additive = true});
        if (Input::GetAcceleration().x == 1 && Screen::GetWidth() == 80 && bike.Updates % 100 == 0)
            QueueSendMessage("Music", "Hear", "tilted");
        if (Input::GetKeyUp(kKeyEscape)) Application::Quit();
    };
    parts["Bomb.Start"] = [](Actor& bomb) { Script::Destroy(bomb.GetGameObject(), 5.01f); };
    parts["Music.loaded"] = parts["Bomb.Awake"] = parts["Bomb.OnDestroy"] = parts["Music.OnApplicationQuit"] =
        noteFrame;

    const std::string events = WriteFile("events", R"(
100 touch 0 down 10 8
105 touch 0 up
200 key t down
201 key t up
250 pause
280 resume
400 size 80 70
400 tilt 1 0 0
500 tilt 0 -1 0
598 key escape down
599 key escape up
)");
    EXPECT_EQ(RunPlayer({"--data", m_Data.GetPath(), "--events", events, "--frames", "1000"}), 0);
    // Frames are counted from 1 here, and not during the pause.
    EXPECT_EQ(TakeTrace(),
              "Music.Awake, Music.OnEnable, Button.Awake, Button.OnEnable, Music.Start, Button.Start, "
              "Music.OnDisable, Button.OnDisable, Button.OnDestroy, Bike.Awake, Bike.OnEnable, Music.OnEnable, "
              "Music.OnLevelWasLoaded(1), Bike.Start, Bike.OnLevelWasLoaded(1), Music.loaded, Music.in frame 110, "
              "Bomb.Awake, Bomb.in frame 202, Bomb.OnEnable, Bomb.Start, "
              "Music.OnApplicationPause(true), Bike.OnApplicationPause(true), Bomb.OnApplicationPause(true), "
              "Music.OnApplicationPause(false), Bike.OnApplicationPause(false), Bomb.OnApplicationPause(false), "
              "Bomb.OnDisable, Bomb.OnDestroy, Bomb.in frame 353, Music.tilted, "
              "Music.OnApplicationQuit, Music.in frame 570, Bike.OnApplicationQuit, "
              "Music.OnDisable, Music.OnDestroy, Bike.OnDisable, Bike.OnDestroy");
}

TEST_F(CommandLine, AnAutomaticRunKeepsFilesOnlyInTheHomeThatItIsGiven) {
    int runs = 0;
    std::string documents;
    parts["Music.Start"] = [&](Actor&) {
        PlayerPrefs::SetInt("Runs", runs = PlayerPrefs::GetInt("Runs") + 1);
        documents = Application::GetPersistentDataPath();
    };
    const TemporaryFolder home;
    for (int i = 0; i < 2; ++i) RunPlayer({"--data", m_Data.GetPath(), "--frames", "1", "--home", home / "new"});
    EXPECT_EQ(runs, 2);
    EXPECT_EQ(documents, home / "new/Documents");

    for (int i = 0; i < 2; ++i) RunPlayer({"--data", m_Data.GetPath(), "--frames", "1"});
    EXPECT_EQ(runs, 1);
    EXPECT_FALSE(IsDirectory(documents));
}

TEST_F(CommandLine, AHomeThatCannotBeMadeIsReplaced) {
    std::string documents;
    parts["Music.Start"] = [&](Actor&) { documents = Application::GetPersistentDataPath(); };
    const TemporaryFolder folder;
    const std::string home = folder / "file/home";
    std::ofstream(folder / "file") << "stops even root";
    const ReportedMessages reported;
    EXPECT_EQ(RunPlayer({"--data", m_Data.GetPath(), "--frames", "1", "--home", home}), 0);
    EXPECT_TRUE(IsDirectory(documents));
    const std::string standIn = GetParentPath(documents);
    EXPECT_THAT(reported.messages, testing::ElementsAre(testing::AllOf(HasSubstr(home), HasSubstr(standIn))));
    EXPECT_TRUE(RemovePath(standIn));
}

TEST_F(CommandLine, EachProductKeepsItsFilesInAFolderOfItsOwn) {
    const std::pair<std::string, std::string> kFolders[] = {
        {"Ball/Game", "Ball_Game"}, {"..", "_."}, {"Ridgeline Rider", "nuvak"}, {"", "nuvak"}};
    std::string documents;
    parts["Only.Start"] = [&](Actor&) {
        documents = Application::GetPersistentDataPath();
        Application::Quit();
    };
    for (const auto& [product, folder] : kFolders) {
        const DataFolder data("BuildSettings: {levels: [Levels/First]}\nPlayerSettings: {defaultScreenWidth: 96, "
                              "defaultScreenHeight: 64, productName: \"" +
                              product + "\"}\n--- # Levels/First\nobjects: [Only: {components: [Actor]}]\n");
        EXPECT_EQ(RunPlayer({"--data", data.GetPath()}), 0);
        EXPECT_THAT(documents, testing::EndsWith("/" + folder + "/Documents"));
    }
}

TEST_F(CommandLine, SaysWhyItEndsWithStatus1) {
    const TemporaryFolder empty, damaged;
    std::ofstream(damaged / "mainData") << "Not a level at all, but long enough for a header";
    const struct {
        std::vector<std::string> arguments;
        const char* reason;
    } kCases[] = {
        {{"--data", empty.GetPath(), "--frames", "1"}, "No mainData file was found"},
        {{"--data", damaged.GetPath(), "--frames", "1"}, "Could not preload global game manager #0"},
        {{"--data", m_Data.GetPath(), "--frames", "2", "--picture", "2=late.png"}, "ended before frame 2"},
        {{"--fast"}, "There is no option '--fast'"},
        {{"--frames"}, "Something is missing after --frames"},
        {{"--home", ""}, "Something is missing after --home"},
        {{"--sound", "run.wav"}, "--sound needs --frames"},
        {{"--frames", "many"}, "--frames takes a number"},
        {{"--events", WriteFile("odd", "1 pause\n2 jump\n")}, "/odd"},
        {{"--data", m_Data.GetPath(), "--frames", "1", "--picture", "0=" + empty / "no/folder.png"},
         "can't be written"},
    };
    for (const auto& [arguments, reason] : kCases) {
        testing::internal::CaptureStderr();
        EXPECT_EQ(RunPlayer(arguments), 1) << reason;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(reason));
    }
}

TEST_F(CommandLine, NamesAFileThatIsCutOffAtTheStart) {
    for (const std::string file :
         {"resources.assets", "sharedassets0.assets", "sharedassets2.assets", "level0", "nuvak default resources"}) {
        const TemporaryFolder cut;
        std::filesystem::copy(m_Data.GetPath(), cut.GetPath());
        std::filesystem::resize_file(cut / file, GetFileSize(cut / file) - 4);
        testing::internal::CaptureStderr();
        EXPECT_EQ(RunPlayer({"--data", cut.GetPath(), "--frames", "1"}), 1) << file;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(file + "' is missing or damaged"));
    }
}

TEST_F(CommandLine, KeepsTheSoundOfEveryFrame) {
    const std::string path = m_Data / "run.wav";
    ASSERT_EQ(RunPlayer({"--data", m_Data.GetPath(), "--frames", "15", "--events", WriteFile("events", "5 pause\n"),
                         "--sound", path}),
              0);
    const SoundFormat format = DecodeSound(MakeMemorySoundData(MapFile(path).value()))->format;
    EXPECT_EQ(format.channels, 2);
    EXPECT_EQ(format.frames, format.sampleRate / 2);
}
