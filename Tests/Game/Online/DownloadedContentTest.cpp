// The music and the billboard: with a server, with one that has gone or misbehaves, and without any.
// Also runs under the thread sanitiser.

#include "Game/GameState.h"
#include "Game/Online/RemoteContentDownloader.h"
#include "NuvakEngine/Rendering.h"
#include "Platform/Folders.h"
#include "Runtime/Audio/AudioManager.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/AudioKit/Encoder.h"
#include "Runtime/Images/PNGCodec.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Tests/Listening.h"
#include "Tests/PlayerFixture.h"
#include "Tests/TestServer.h"
#include "Tools/TextNode.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <thread>

using testing::AnyOf;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

/// Pieces are told apart by their pitch.
std::string MakePiece(int frequency) {
    const std::vector<uint8_t> file = EncodeWave(MakeSine(static_cast<float>(frequency), 1), 1, kOutputRate);
    return {file.begin(), file.end()};
}

/// Pictures are told apart by their width.
std::string MakePicture(int width) {
    Image picture(width, 2, TextureFormat::RGB24);
    std::fill_n(picture.pixels, width * 2 * 3, 200);
    std::vector<uint8_t> file;
    EncodePNG(picture, file);
    return {file.begin(), file.end()};
}

std::string DescribeProject() {
    std::string text = R"(
BuildSettings: {levels: [Levels/Loader, Levels/Ride]}
PlayerSettings: {defaultScreenWidth: 16, defaultScreenHeight: 16}
TimeManager: {m_TimeScale: 6}
--- # Levels/Loader
objects:
  - Music:
      components:
        - AudioSource: {m_PlayOnAwake: false}
        - MusicManager: {OwnPieces: [Sounds/Own300, Sounds/Own400, Sounds/Own500]}
--- # Levels/Ride
objects:
  - Billboard:
      components:
        - MeshRenderer: {m_Materials: [Materials/Board, Materials/Board]}
        - RemoteContentDownloader
--- # Materials/Board
Material: {m_Shader: Shaders/Picture, m_SavedProperties: {m_TexEnvs: {_MainTex: {}}}}
)";
    for (const int frequency : {300, 400, 500})
        text += "--- # Sounds/Own" + std::to_string(frequency) +
                "\nAudioClip: {m_3D: false, m_Stream: StreamFromDisk, m_AudioData: \"" +
                EncodeBase64(MakePiece(frequency)) + "\"}\n";
    return text;
}

class DownloadedContent : public PlayerFixture {
protected:
    ~DownloadedContent() override { StopPlayer(); }

    void StartGame(const std::string& server) {
        StopPlayer();
        PlayerPrefs::SetString("Server", server);
        StartPlayer(m_Project);
        RunFrames();
        Application::LoadLevel("Ride");
        RunFrames();
    }
    /// Frames that don't outrun the network and the disk.
    bool RunUntil(const std::function<bool()>& isSo, int frames = 2000) {
        for (; frames > 0 && !isSo(); --frames) {
            GetHttpClient().WaitUntilIdle();
            std::this_thread::sleep_for(std::chrono::microseconds(300));
            RunFrames();
        }
        return isSo();
    }

    static bool IsMusicPlaying() { return Script::GetComponent<AudioSource>(Script::Find("Music"))->GetIsPlaying(); }
    std::vector<float> Listen() {
        RunFrames(3);
        return GetSide(GetAudioManager().GetFrameSound(), kLeft);
    }
    /// The pitches of the next pieces, to the nearest hundred. A level is loaded during each.
    std::vector<int> Hear(int count) {
        std::vector<int> pitches;
        while (count-- > 0 && RunUntil(IsMusicPlaying)) {
            Application::LoadLevel("Ride");
            pitches.push_back(static_cast<int>(std::round(MeasureFrequency(Listen()) / 100)) * 100);
            RunUntil(std::not_fn(IsMusicPlaying));
        }
        return pitches;
    }
    void ServeMusic(const std::string& index) {
        m_Server.Serve("/music", {.body = m_Server / "tracks/\n"});
        m_Server.Serve("/music/index.txt", {.body = index});
        for (const int pitch : {600, 700, 800})
            m_Server.Serve("/tracks/Tune" + std::to_string(pitch) + ".mp3",
                           {.body = MakeMPEGFile(1, 0, static_cast<float>(pitch))});
    }

    void ServePictures(const std::string& list) {
        m_Server.Serve("/pictures", {.body = m_Server / "pictures/"});
        m_Server.Serve("/pictures/list.txt", {.body = list});
        m_Server.Serve("/pictures/Race.png", {.body = MakePicture(4)});
        m_Server.Serve("/pictures/Error.png", {.body = "<html>Gone</html>"});
    }
    static bool ShowsDownload() {
        const Ref<Renderer> billboard = Script::GetComponent<Renderer>(Script::Find("Billboard"));
        const Texture* picture = billboard->GetSharedMaterial(1)->GetMainTex();
        return picture && picture->GetDataWidth() == 4;
    }
    static std::string GetLink() {
        return Script::GetComponent<RemoteContentDownloader>(Script::Find("Billboard"))->LinkUrl;
    }

    static std::vector<std::string> ListUserFiles() {
        std::vector<std::string> names;
        for (const auto& entry : std::filesystem::recursive_directory_iterator(GetDocumentsPath() + "/.."))
            if (entry.is_regular_file()) names.push_back(entry.path().filename());
        return names;
    }

    const OtherHome m_Home;
    TestServer m_Server;
    const DataFolder m_Project{DescribeProject(), {"Shaders/Picture"}};
};

} // namespace

TEST_F(DownloadedContent, WithoutAServerTheGamesOwnPiecesPlayInTurnAndFollowTheSlider) {
    StartGame("");
    const std::vector<int> first = Hear(3), second = Hear(3);
    EXPECT_THAT(first, UnorderedElementsAre(300, 400, 500));
    EXPECT_THAT(second, UnorderedElementsAre(300, 400, 500));
    EXPECT_NE(first.back(), second.front());

    ASSERT_TRUE(RunUntil(IsMusicPlaying));
    const float loud = MeasureLevel(Listen());
    GameState::MusicVolume /= 4;
    EXPECT_NEAR(MeasureLevel(Listen()), loud / 4, loud / 50);
    GameState::MusicVolume = 0;
    RunUntil(std::not_fn(IsMusicPlaying));
    EXPECT_FALSE(RunUntil(IsMusicPlaying, 200));
    EXPECT_THAT(ListUserFiles(), ElementsAre());
}

TEST_F(DownloadedContent, TracksAreDownloadedOnceAndPlayOnWhenTheServerHasGone) {
    ServeMusic("Tune 600;Kim;1\nTune 700;Kim;1\nTune 800;Kim;100000\n");
    const std::string old = GetDocumentsPath() + "/Downloads/Music/Old.mp3";
    std::filesystem::create_directories(GetParentPath(old));
    std::ofstream(old).close();
    std::filesystem::resize_file(old, ContentFolder::kMostBytes); // takes no room
    StartGame(m_Server.GetAddress());
    EXPECT_THAT(Hear(6), UnorderedElementsAre(600, 600, 700, 700, 800, 800));
    EXPECT_FALSE(std::filesystem::exists(old)) << "It gives way";
    EXPECT_EQ(m_Server.CountRequests("/tracks/Tune700.mp3"), 1);
    std::string stored;
    ASSERT_TRUE(ReadWholeFileToString(stored, GetDocumentsPath() + "/Downloads/Music/Tune700.mp3"));
    EXPECT_EQ(stored.substr(0, 3), "\xB6\xBB\xCC") << "ID3, inverted";

    m_Server.Stop();
    RemovePath(GetDocumentsPath() + "/Downloads/Music/Tune600.mp3");
    StartGame(m_Server.GetAddress());
    EXPECT_THAT(Hear(4), UnorderedElementsAre(700, 700, 800, 800));
}

TEST_F(DownloadedContent, NothingThatAServerSaysEndsTheMusic) {
    m_Server.Serve("/tracks/Page.mp3", {.body = "<html>Gone</html>"});
    ServeMusic("Tune 600;Kim;1\nNo fields\nTune 700;Kim;long\n../../Tune800;Kim;1\nPage;Kim;1\nMissing;Kim;1\n");
    StartGame(m_Server.GetAddress());
    EXPECT_THAT(Hear(3), ElementsAre(600, 600, 600));
    EXPECT_THAT(ListUserFiles(), UnorderedElementsAre("index.txt", "Tune600.mp3"));

    m_Server.Serve("/music", {.body = "file://" + GetDocumentsPath() + '/'});
    StartGame(m_Server.GetAddress());
    EXPECT_THAT(Hear(1), ElementsAre(AnyOf(300, 400, 500)));

    m_Server.Serve("/music", m_Server.HoldBack("http://", 1));
    StartGame(m_Server.GetAddress());
    RunFrames(170);
    EXPECT_THAT(Hear(1), ElementsAre(AnyOf(300, 400, 500)));
}

TEST_F(DownloadedContent, TheBillboardShowsTheServersPictureAndKeepsIt) {
    ServePictures("../Race.png;https://example.org\nError.png;file:///bin/sh\n");
    StartGame(m_Server.GetAddress());
    EXPECT_FALSE(RunUntil(ShowsDownload, 30));
    EXPECT_EQ(GetLink(), "");

    ServePictures("Race.png;https://example.org/race\n");
    for (int run = 0; run < 2; ++run) {
        StartGame(m_Server.GetAddress());
        EXPECT_TRUE(RunUntil(ShowsDownload));
        EXPECT_EQ(GetLink(), "https://example.org/race");
    }
    EXPECT_EQ(m_Server.CountRequests("/pictures/Race.png"), 1);

    ServePictures("Error.png;https://example.org/other\n");
    StartGame(m_Server.GetAddress());
    EXPECT_TRUE(RunUntil(ShowsDownload));
    EXPECT_EQ(GetLink(), "") << "The stored picture isn't about that";

    m_Server.Stop();
    StartGame(m_Server.GetAddress());
    EXPECT_TRUE(RunUntil(ShowsDownload));
    EXPECT_THAT(ListUserFiles(), UnorderedElementsAre("list.txt", "Race.png"));
}
