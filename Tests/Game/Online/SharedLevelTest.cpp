// The whole game against a level server, worked with the mouse and the keys.

#include "Game/Levels/LevelFileList.h"
#include "Game/Menus/MenuLayout.h"
#include "Game/Menus/OnlineSelection.h"
#include "Game/Menus/RideOverlay.h"
#include "Game/Online/RemoteContentDownloader.h"
#include "Game/Ride/LevelSession.h"
#include "Platform/Folders.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Images/PNGCodec.h"
#include "Runtime/Utilities/File.h"
#include "Tests/Game/Editor/EditorFixture.h"
#include "Tests/Game/Online/GameServer.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>
#include <thread>

using State = LevelSelection::State;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// From the menu's middle.
constexpr Vector2 kOnlineTab = {-250, -190}, kOwnTab = {-150, -190}, kPicture = {-250, -10};
// From the top left.
constexpr Vector2 kAuthorField = {692, 374}, kFourthStar = {800, 246};

std::string MakePicture() {
    Image picture(64, 64, TextureFormat::RGB24);
    std::fill_n(picture.pixels, 64 * 64 * 3, 200);
    std::vector<uint8_t> file;
    EncodePNG(picture, file);
    return {file.begin(), file.end()};
}

class SharedLevel : public EditorFixture {
protected:
    void SetUp() override {}
    ~SharedLevel() override { StopPlayer(); }

    /// Starts the game with the folders and preferences of that player.
    void PlayAs(const std::string& player) {
        StopPlayer();
        m_Home.reset();
        m_Home.emplace(m_Homes / player);
        PlayerPrefs::Open(GetPreferencesPath());
        PlayerPrefs::SetString("Server", m_Server.GetAddress());
        StartGame();
    }
    /// Until the server has answered all, and all that follows from its answers.
    void Settle() {
        for (int i = 0; i < 4; ++i) {
            GetHttpClient().WaitUntilIdle();
            RunFrames();
        }
    }
    void OpenScene(std::string_view scene) {
        Application::LoadLevel(scene);
        Settle();
    }
    void OpenOnlineList() {
        OpenScene("Menu");
        Click(MenuLayout::GetMiddle() + kOnlineTab);
        Settle();
    }
    void StartChosenLevel() {
        Click(MenuLayout::GetMiddle() + kPicture);
        ASSERT_TRUE(RideUntil([] { return FindGameObject("Bike") && FindGameObject("Session"); }, 10));
        GetCamera().SetEnabled(false);
        Settle();
    }
    void RideToTheFlag() {
        ASSERT_TRUE(RideUntil(GameState::IsRideLive));
        PutBike(GameState::GroundPoints[GameState::GroundPoints.GetLength() - 10] + Vector3{0, 15, 0});
        Hold({kKeyUp});
        ASSERT_TRUE(RideUntil([] { return GameState::Finished; }));
        Hold({});
        Settle();
    }
    void Share() {
        Click(Tool::Upload);
        Settle();
    }
    /// The game's first level under another name.
    static std::string MakeLevel(const std::string& name, int landscape = 0) {
        LevelStore level("01_Green_Hills");
        EXPECT_EQ(level.Read(LevelStore::kBuiltIn), LevelReading::Done);
        level.LevelName = name;
        level.HeaderInt = landscape;
        return level.ToBytes();
    }

    template <class T> static T& Get(std::string_view name) { return *Script::GetComponent<T>(Script::Find(name)); }
    static LevelSelection& Selection() { return Get<LevelSelection>("Menu"); }
    static OnlineSelection& Online() { return Get<OnlineSelection>("Menu"); }
    static const RideReport& Report() { return Get<RideOverlay>("Session").GetReport(); }

    GameServer m_Server;
    const TemporaryFolder m_Homes;
    std::optional<OtherHome> m_Home;
};

} // namespace

TEST_F(SharedLevel, GoesFromOnePlayerToAnotherAndOutlastsTheServer) {
    m_Server.SetRecord("Ups_&_Downs", 0.25f);
    PlayAs("Ann");
    EnterEditor();
    DrawGround();
    Click(Tool::Save);
    Click(kAuthorField);
    Hold({kKeyLeftCtrl, 'a'});
    Hold({});
    Key(kKeyBackspace);
    Send(TextEvent{"Ann"});
    SaveAs("Ups & Downs");
    Share();
    EXPECT_THAT(TakeMessages(), ElementsAre());
    Share();
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("name taken")));

    PlayAs("Ben");
    OpenOnlineList();
    EXPECT_THAT(GameState::OnlineLevels, ElementsAre("Ups & Downs"));
    ASSERT_EQ(Selection().GetState(), State::Ready);
    EXPECT_EQ(Selection().GetAuthor(), "Ann");
    EXPECT_EQ(Online().GetListedAuthor(), "Ann");
    EXPECT_TRUE(Selection().GetPreview());
    StartChosenLevel();
    RideToTheFlag();
    EXPECT_EQ(Report().GetRecord(), 0.25f);
    EXPECT_TRUE(Report().MayRate());
    for (int i = 0; i < 2; ++i) Click(kFourthStar);
    Settle();
    EXPECT_EQ(Report().GetRating(), 4);
    EXPECT_EQ(m_Server.CountRequests("/rate"), 1);

    PlayAs("Ann");
    GameState::BestTimes.Offer("Ups & Downs", 50);
    OpenOnlineList();
    EXPECT_EQ(Online().GetRating(), 4);
    const auto downloadAgain = [&] {
        Key('r');
        Settle();
        return GameState::BestTimes.Find("Ups & Downs");
    };
    EXPECT_EQ(downloadAgain(), 50) << "It is the track on which she rode that time";
    m_Server.AddLevel("Ups_&_Downs", MakeLevel("Ups_&_Downs"));
    EXPECT_EQ(downloadAgain(), std::nullopt);

    m_Server.Stop();
    OpenOnlineList();
    EXPECT_TRUE(Online().WebHelper->Failed);
    EXPECT_EQ(Selection().GetState(), State::Ready);
    PlayAs("Ben");
    EXPECT_THAT(GameState::RatedLevels, ElementsAre("Ups & Downs"));
    OpenOnlineList();
    StartChosenLevel();
    RideToTheFlag();
    EXPECT_EQ(GameState::ChosenLevel, "Ups & Downs");
    EXPECT_FALSE(Report().GetRecord() || Report().GetRating());
    EXPECT_THAT(TakeMessages(), testing::Each(HasSubstr("The list of levels couldn't be downloaded")));
}

TEST_F(SharedLevel, IsUploadedWhileAnotherWindowIsOpenAndThenSaysHowItWent) {
    PlayAs("Ann");
    const std::string bytes = MakeLevel("Hills");
    ASSERT_TRUE(WriteBufferToNewFile(bytes.data(), bytes.size(), LevelStore("Hills").GetFilePath(LevelStore::kOwn)));
    OpenScene("Editor");
    Open(LevelStore::kOwn, 0);
    m_Server.Serve("/upload", m_Server.HoldBack("ok", 0));
    Click(Tool::Upload);
    Click(Tool::Save);
    m_Server.Release();
    Settle();
    EXPECT_FALSE(GameState::UploadWindowOpen) << "The window that is open stays the only one";
    Key(kKeyEscape);
    EXPECT_TRUE(GameState::UploadWindowOpen);
}

TEST_F(SharedLevel, GoesByTheNameThatItsFileWasGiven) {
    PlayAs("Ann");
    const std::string folder = LevelStore::GetFolder(LevelStore::kOwn), bytes = MakeLevel("My_level_01");
    ASSERT_TRUE(WriteBufferToNewFile(bytes.data(), bytes.size(), folder + "/From Ben_01 (another copy).lvl"));
    constexpr const char* kName = "From Ben 01 (another copy)";
    OpenScene("Menu");
    Click(MenuLayout::GetMiddle() + kOwnTab);
    ASSERT_EQ(Selection().GetState(), State::Ready);
    StartChosenLevel();
    RideToTheFlag();
    EXPECT_TRUE(GameState::BestTimes.Find(kName));

    OpenScene("Editor");
    Open(LevelStore::kOwn, 0);
    Place(kCrate, {0, 300, 0});
    Click(Tool::Save);
    Key(kKeyReturn);
    ASSERT_TRUE(RideUntil([] { return GetLevel().IsUploadReady(); }, 10'000));
    EXPECT_THAT(LevelFileList::List(LevelStore::kOwn), ElementsAre(kName));
    EXPECT_FALSE(GameState::BestTimes.Find(kName)) << "Of another track";
    Share();

    PlayAs("Ben");
    OpenOnlineList();
    EXPECT_EQ(GameState::ChosenLevel, kName);
    EXPECT_EQ(Selection().GetState(), State::Ready);
    EXPECT_THAT(TakeMessages(), ElementsAre());
}

TEST_F(SharedLevel, ShowsTheServersPictureAtItsStartWhichOpensALinkUntilTheRideIsLive) {
    const std::filesystem::path tools = m_Homes / "Tools", opened = tools / "opened";
    std::filesystem::create_directory(tools);
    std::ofstream(tools / "xdg-open") << "#!/bin/sh\nprintf '[%s]' \"$1\" >> " << opened;
    std::filesystem::permissions(tools / "xdg-open", std::filesystem::perms::owner_all);
    const std::string path = std::getenv("PATH");
    setenv("PATH", (tools.string() + ':' + path).c_str(), true);
    m_Server.Serve("/pictures", {.body = m_Server / "pictures/"});
    m_Server.Serve("/pictures/list.txt", {.body = "Race.png;https://example.org/race"});
    m_Server.Serve("/pictures/Race.png", {.body = MakePicture()});

    PlayAs("Ann");
    GetCamera().SetEnabled(true);
    Settle();
    const auto clickOnBillboard = [&] {
        const Vector3 middle = GetCamera().WorldToScreenPoint(Get<Transform>("Billboard").TransformPoint({0, 60, 0}));
        Click(Vector2{middle.x, static_cast<float>(Screen::GetHeight()) - middle.y});
    };
    clickOnBillboard();
    ASSERT_FALSE(GameState::IsRideLive());
    ASSERT_TRUE(RideUntil(GameState::IsRideLive));
    clickOnBillboard();
    std::string addresses;
    for (int i = 0; i < 6000 && addresses.empty(); ++i) { // a busy machine starts a program late
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
        ReadWholeFileToString(addresses, opened);
    }
    setenv("PATH", path.c_str(), true);
    EXPECT_EQ(addresses, "[https://example.org/race]");

    EnterEditor();
    DrawGround();
    RunFrames(20); // else the next click is the rest of a double click
    const auto hasPicture = [] { return !Get<RemoteContentDownloader>("Billboard").LinkUrl.empty(); };
    const auto countPicturesAfter = [&](int landscapes) {
        for (; landscapes > 0; --landscapes) {
            Click(Tool::Scenery);
            EXPECT_TRUE(RideUntil(hasPicture, 10'000)) << "It is read from its file beside the frames";
        }
        return FindAllObjects<Texture2D>().size();
    };
    const size_t count = countPicturesAfter(3);
    EXPECT_EQ(countPicturesAfter(6), count);
}

TEST_F(SharedLevel, ThatIsNotStoredIsFetchedByTheRideAndByTheEditor) {
    PlayAs("Ann");
    Settle();
    for (const char* name : {"First", "Second", "Third"}) m_Server.AddLevel(name, MakeLevel(name, 2));
    OpenScene("Ride");
    GameState::ChosenLevelKind = LevelStore::kOnline;
    GameState::ChosenLevel = "Second";
    OpenScene("Ride");
    EXPECT_TRUE(FindGameObject("Bike") && LevelStore("Second").Exists(LevelStore::kOnline));
    EXPECT_EQ(GameState::ChosenLevelIndex, 1);
    EXPECT_EQ(GameState::ChosenLandscape, 2) << "It is ridden in the landscape that it was drawn for";

    ASSERT_TRUE(WriteBufferToNewFile("cut", 3, LevelStore("Second").GetFilePath(LevelStore::kOnline)));
    OpenScene("Ride");
    EXPECT_TRUE(FindGameObject("Bike")) << "A damaged one is fetched anew";
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("'Second' can't be read")));

    GameState::ChosenLevel = "Gone";
    OpenScene("Ride");
    EXPECT_EQ(Application::GetLoadedLevelName(), "Menu");
    EXPECT_THAT(TakeMessages(), ElementsAre(HasSubstr("'Gone' couldn't be downloaded")));

    OpenScene("Editor");
    Open(LevelStore::kOnline, 2);
    Settle();
    EXPECT_TRUE(GetLevel().HasLandscape() && LevelStore("Third").Exists(LevelStore::kOnline));
}

TEST_F(SharedLevel, FromAHostileServerHarmsNothingAndTheMenuStaysAlive) {
    const auto flood = [](const TestServer::Send& send) {
        while (send(std::string(1 << 16, 'x'))) {
        }
    };
    PlayAs("Ann");
    m_Server.Serve("/levels",
                   {.body = "no form\n;\n.lvl\n../../Out.lvl ;Eve\n/tmp/Out.lvl ;Eve\nA\tB.lvl\n"
                            "Page.lvl ;Eve\nHuge.lvl\nNoise.lvl\nLiar.lvl\nLocal.lvl\nPage.lvl\nSlow.lvl ;Eve\n"
                            "Good.lvl\r\n"});
    m_Server.Serve("/levels/Page.lvl", {.body = "<html>Not found</html>"});
    m_Server.Serve("/levels/Huge.lvl", {.stream = flood});
    m_Server.Serve("/levels/Noise.lvl", {.body = std::string(500, '\xff')});
    m_Server.Serve("/levels/Liar.lvl", {.body = MakeLevel("../../Out")});
    m_Server.Serve("/levels/Local.lvl", {.status = 302, .headers = {{"Location", "file:///etc/passwd"}}});
    m_Server.Serve("/levels/Slow.lvl", m_Server.HoldBack(MakeLevel("Slow"), 10));
    m_Server.Serve("/levels/Good.lvl", {.body = MakeLevel("Good")});
    OpenOnlineList();
    ASSERT_THAT(GameState::OnlineLevels, ElementsAre("Page", "Huge", "Noise", "Liar", "Local", "Slow", "Good"));

    for (const char* rating : {"many", "nan", "1e9", "-1", ""}) {
        Settle();
        EXPECT_EQ(Online().GetDownloadResult(), LevelReading::Unreadable) << GameState::ChosenLevel;
        EXPECT_TRUE(GameState::PreviewReady);
        m_Server.Serve("/rating", {.body = rating});
        if (GameState::ChosenLevelIndex > 0) {
            EXPECT_FALSE(Online().GetRating());
        }
        Key(kKeyRight);
    }
    EXPECT_FALSE(GameState::PreviewReady);
    Click({900, 700});
    EXPECT_TRUE(GameState::PreviewReady) << "A press gives it up";
    Key('r');
    EXPECT_FALSE(GameState::PreviewReady);
    SleepSeconds(21);
    Settle();
    EXPECT_TRUE(GameState::PreviewReady) << "And so does time";

    Key(kKeyRight);
    Settle();
    EXPECT_EQ(Selection().GetState(), State::Ready);
    for (const auto& entry : std::filesystem::recursive_directory_iterator(m_Homes.GetPath()))
        if (entry.is_regular_file() && entry.path().parent_path().filename() != "Built-in") {
            EXPECT_THAT(entry.path().filename(), testing::AnyOf("preferences.txt", "Good.lvl"));
        }
    EXPECT_THAT(TakeMessages(), Contains(HasSubstr("Timeout")));
}
