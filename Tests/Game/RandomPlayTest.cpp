// Whoever plays without any sense, in all scenes and at times with a server that has none either, breaks nothing and
// leaves nothing behind. And nobody loses what he has made, won or set, however he clicks and whenever the game ends.
// PLAY_MINUTES=60 makes it a long run, and PLAY_SEED=2 another one.

#include "Game/Editor/LevelDraft.h"
#include "Game/Menus/MenuLayout.h"
#include "Game/Online/Preferences.h"
#include "Platform/HttpClient.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Text.h"
#include "Tests/AllocatedBytes.h"
#include "Tests/Game/Editor/EditorFixture.h"
#include "Tests/Game/Online/GameServer.h"
#include "Tests/Listening.h"
#include "Tests/SourceFolder.h"

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <random>
#include <thread>

namespace {

int ReadSetting(const char* name, int usual) {
    const char* const asked = std::getenv(name);
    return asked ? std::atoi(asked) : usual;
}

size_t CountFiles(const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), std::filesystem::directory_iterator());
}

/// What a game must not need more and more of.
struct Needs {
    size_t objects = Object::FindAllDerivedObjects(Object::kClassID).size();
    size_t threads = CountFiles("/proc/self/task");
    size_t openFiles = CountFiles("/proc/self/fd");
    size_t bytes = GetAllocatedBytes();
};

int GetSeed() { return ReadSetting("PLAY_SEED", 1); }

/// The level server with tracks and pictures. Half of what it says goes wrong on the way.
class FickleServer : public GameServer {
public:
    FickleServer() {
        Serve("/music", {.body = *this / "tracks/"});
        Serve("/music/index.txt", {.body = "First;Kim;1\nSecond;Kim;20\nThird;Kim;1000\n"});
        Serve("/tracks/", {.body = MakeMPEGFile(2, 100)});
        Serve("/pictures", {.body = *this / "pictures/"});
        Serve("/pictures/list.txt", {.body = "First.png;https://example.org\nSecond.png\nThird.png;file:///\n"});
        std::string picture;
        EXPECT_TRUE(ReadWholeFileToString(picture, GetSourceFolder() + "/Tests/Game/Levels/Desert.png"));
        Serve("/pictures/", {.body = picture});
        Change(std::bind_front(&FickleServer::Spoil, this));
    }
    ~FickleServer() { Stop(); }

private:
    Answer Spoil(Answer answer) {
        const std::string before = std::exchange(m_LastBody, answer.body);
        std::string& body = answer.body;
        const size_t size = body.size(), place = size > 0 ? m_Random() % size : 0;
        const auto sendSlowly = [body, place](const Send& send) {
            send(std::string_view(body).substr(0, place));
            std::this_thread::sleep_for(std::chrono::milliseconds(300));
            send(std::string_view(body).substr(place));
        };
        const auto sendForEver = [](const Send& send) {
            while (send(std::string(1 << 16, ';'))) {
            }
        };
        switch (m_Random() % 20) {
        case 0: return {.status = 500, .body = body};
        case 1: return {.status = 302, .headers = {{"Location", *this / "levels"}}};
        case 2: return {.body = "<html>Not here</html>"};
        case 3: return {.body = before};
        case 4: return {.stream = sendForEver};
        case 5: return {.stream = sendSlowly};
        case 6: return {.stream = sendSlowly, .claimedSize = size + 1000};
        case 7: body.resize(place); break;
        case 8: body.insert(place, std::string(m_Random() % 1000, static_cast<char>(m_Random()))); break;
        case 9:
            for (size_t i = place; i < std::min(place + 4, size); ++i) body[i] = static_cast<char>(m_Random());
            break;
        }
        return answer;
    }

    std::mt19937 m_Random{static_cast<unsigned>(GetSeed())};
    std::string m_LastBody;
};

class RandomPlay : public EditorFixture {
protected:
    void SetUp() override {
        SetServer(true); // the music asks only once
        StartGame();
        for (const char* name : {"First", "Second", "Third"}) {
            LevelStore level("01_Green_Hills");
            ASSERT_EQ(level.Read(LevelStore::kBuiltIn), LevelReading::Done);
            level.LevelName = name;
            m_Server.AddLevel(name, level.ToBytes());
        }
    }

    int Pick(int count) { return static_cast<int>(m_Random() % count); }

    void SetServer(bool isSet) { PlayerPrefs::SetString("Server", isSet ? m_Server.GetAddress() : ""); }

    /// By the bar: the ride, the menu, the editor or the page about the game.
    void GoTo(int scene) {
        LetGo();
        Click(Vector2(Screen::GetWidth() / 2 + 160 * scene - 240, 26));
        RunFrames(5);
    }

    /// Chance alone seldom reaches a flag or places a thing.
    void DoWhatTheSceneIsFor() {
        if (Application::GetLoadedLevelName() == "Ride") {
            Hold({kKeyUp});
            RideUntil([] { return GameState::Finished; }, 500);
        } else if (GameState::IsEditorAtWork() && Application::GetLoadedLevelName() == "Editor") {
            if (!GameState::OutlineFinished) DrawGround();
            Place(Pick(20), Vector3(Pick(4400) - 2200, Pick(800) - 400, 0));
            if (Pick(3) > 0) return;
            SaveAs(FormatString("Level %d", Pick(9)));
            Click(Tool::Upload);
        } else if (Application::GetLoadedLevelName() == "Menu") {
            Click(MenuLayout::GetMiddle() + Vector2(100 * Pick(3) - 350, -190)); // one of the lists
        }
    }

    void Play(int frames) {
        constexpr int kKeys[] = {kKeyUp,     kKeyUp,  kKeyDown,   kKeyLeft,   kKeyRight,     kKeySpace,
                                 kKeyEscape, kKeyTab, kKeyDelete, kKeyReturn, kKeyLeftShift, kKeyLeftCtrl,
                                 'b',        'r',     'x',        'z'};
        while (frames-- > 0) {
            if (Pick(10) == 0) Hold({kKeys[Pick(std::size(kKeys))], kKeyUp});
            if (Pick(3) == 0) MoveFinger(Pick(8) == 0);
            if (Pick(30) == 0) Send(WheelEvent{Vector2(0, Pick(5) - 2)});
            if (Pick(30) == 0) Send(TextEvent{Pick(2) ? "ä/" : " "});
            if (Pick(300) == 0) Send(WindowSizeEvent{900 + Pick(300), 640 + Pick(200)});
            if (Pick(300) == 0) Send(PauseEvent()), Send(ResumeEvent());
            RunFrames();
        }
    }

    void LetGo() {
        Hold({});
        for (const int finger : {0, 1})
            if (std::exchange(m_IsDown[finger], false)) Touch(kTouchCancelled, 0, 0, finger);
        RunFrames();
    }

    /// What has been reported beside the server's faults.
    std::vector<std::string> TakeOwnFaults() {
        std::vector<std::string> messages = TakeMessages();
        std::erase_if(messages, [](const std::string& message) {
            constexpr std::string_view kServersFaults[] = {"couldn't be downloaded", "can't be played", "can't be read",
                                                           "The upload has failed"};
            return std::ranges::any_of(kServersFaults,
                                       [&](std::string_view fault) { return message.find(fault) != message.npos; });
        });
        return messages;
    }

    Needs MeasureInTheMenu() {
        SetServer(false);
        GoTo(1);
        GetHttpClient().WaitUntilIdle();
        GameState::ChosenLandscape = GameState::ChosenLevelKind = 0;
        Application::LoadLevel("Menu");
        RunFrames(5);
        return {};
    }

private:
    void MoveFinger(int finger) {
        const TouchPhase phase = !m_IsDown[finger] ? kTouchBegan : Pick(2) ? kTouchEnded : kTouchMoved;
        Touch(phase, Pick(Screen::GetWidth()), Pick(Screen::GetHeight()), finger);
        m_IsDown[finger] = phase != kTouchEnded;
    }

    FickleServer m_Server;
    std::mt19937 m_Random{static_cast<unsigned>(GetSeed())};
    bool m_IsDown[2] = {};
};

/// All that he can lose.
struct Belongings {
    std::map<std::string, std::string> levels; ///< his own files
    LevelStore board;                          ///< what the editor shows
    std::string bestTimes;
    std::string chosenLevel;
    std::vector<float> settings;
};

/// A player who does sensible things with a hasty hand, and keeps an account of what he has.
class OwnersPlay : public EditorFixture {
protected:
    void SetUp() override {
        Begin();
        m_Has = Look();
    }

    void Begin() {
        PlayerPrefs::Open(GetPreferencesPath());
        StartGame();
        EnterEditor();
    }

    /// One thing after the other, each in another way than the last time.
    void DoSomething() {
        constexpr void (OwnersPlay::*kDeeds[])() = {
            &OwnersPlay::Build, &OwnersPlay::OpenAnother, &OwnersPlay::Build,       &OwnersPlay::Save,
            &OwnersPlay::Build, &OwnersPlay::OpenAnother, &OwnersPlay::Save,        &OwnersPlay::LookAtTheMenu,
            &OwnersPlay::Build, &OwnersPlay::KillTheGame, &OwnersPlay::OpenAnother, &OwnersPlay::BeginAgain,
            &OwnersPlay::Save,  &OwnersPlay::EndTheGame};
        if (!GameState::LandscapeBuilt) {
            DrawGround();
            m_Has.board = GetLevel().GetRecorded();
        }
        (this->*kDeeds[m_DeedCount++ % std::size(kDeeds)])();
    }

    void CompareWithAccount() {
        const Belongings now = Look();
        EXPECT_TRUE(now.levels == m_Has.levels) << "A saved level is gone, or another one";
        EXPECT_TRUE(now.board.HasTrackOf(m_Has.board)) << "The editor shows something else";
        EXPECT_EQ(RecordScene().size(), now.board.Records.size());
        EXPECT_EQ(now.bestTimes, m_Has.bestTimes);
        EXPECT_EQ(now.chosenLevel, m_Has.chosenLevel);
        EXPECT_EQ(now.settings, m_Has.settings);
    }

    int m_DeedCount = 0;
    std::string m_LastDeed;

private:
    static Belongings Look() {
        Belongings now;
        now.board = GetLevel().GetRecorded();
        now.bestTimes = GameState::BestTimes.ToText();
        now.chosenLevel = GameState::ChosenLevel;
        now.settings = {GameState::SoundVolume, GameState::MusicVolume, float(GameState::ChosenLandscape),
                        float(GameState::SelectedPaint), float(GameState::TouchAreasSwapped)};
        for (const auto& [name, path] : LevelStore::FindFiles(LevelStore::kOwn))
            EXPECT_TRUE(ReadWholeFileToString(now.levels[name], path));
        return now;
    }

    int Pick(int count) { return static_cast<int>(m_Random() % count); }

    /// Once, twice or thrice at one place, and up to 0.7 s apart.
    void ClickHastily(Vector2 pixel) {
        const int count = 1 + Pick(3), pause = Pick(18);
        m_LastDeed +=
            FormatString(", %d clicks with %d frames between them at %.0f, %.0f", count, pause, pixel.x, pixel.y);
        Click(pixel);
        for (int i = 1; i < count; ++i) {
            RunFrames(pause);
            PlayerFixture::Click(pixel);
        }
        RunFrames(2);
    }
    void ClickHastily(Tool tool) {
        const Rect place = EditorToolbar::GetPlace(tool);
        ClickHastily(Vector2(place.x + place.width / 2, place.y + place.height / 2));
    }

    /// Whether the level may go: nothing of it would be lost, or he has read that it will be.
    bool GivesLevelUp() {
        if (!GameState::IsNoticeShown()) return m_SavedBoard.HasTrackOf(m_Has.board);
        constexpr int kFramesToRead = 40;
        RunFrames(kFramesToRead);
        const bool isWanted = Pick(2);
        m_LastDeed += isWanted ? ", gives it up" : ", keeps it";
        ClickNotice(isWanted, 2);
        return isWanted;
    }
    void TakeOverBoard() { m_SavedBoard = m_Has.board = GetLevel().GetRecorded(); }

    void Build() {
        m_LastDeed = "Build";
        Place(Pick(20), Vector3(Pick(4000) - 2000, Pick(800) - 400, 0));
        if (Pick(3) == 0) ClickHastily(Tool::Scenery);
        RunFrames(3);
        const LevelStore& board = GetLevel().GetRecorded();
        EXPECT_GE(board.Records.size(), m_Has.board.Records.size());
        m_Has.board = board;
    }

    void Save() {
        m_LastDeed = "Save";
        const std::string before = GetLevel().GetOwnFileName();
        Click(Tool::Save);
        ClickHastily(InWindow(0, 132));
        ASSERT_TRUE(RideUntil([] { return !GameState::IsPictureBeingTaken(); }, 10'000));
        RunFrames(2);
        const std::string name = GetLevel().GetOwnFileName();
        EXPECT_TRUE(name == before || !m_Has.levels.contains(name)) << name << " has taken another one's place";
        EXPECT_TRUE(ReadOwn(name).HasTrackOf(m_Has.board));
        EXPECT_EQ(GameState::ChosenLevel, ToShownLevelName(name));
        GameState::BestTimes.Offer(GameState::ChosenLevel, 9.5f); // as if he had ridden it
        Preferences::Save();
        const Belongings now = Look();
        m_Has.levels[name] = now.levels.at(name);
        m_Has.bestTimes = now.bestTimes;
        m_Has.chosenLevel = now.chosenLevel;
        m_Has.settings = now.settings; // the landscape
        m_SavedBoard = m_Has.board;
    }

    void OpenAnother() {
        m_LastDeed = "Open";
        Click(Tool::Open);
        const int kind = Pick(2) && m_Has.levels.size() > 3 ? LevelStore::kOwn : LevelStore::kBuiltIn;
        Click(InWindow(130 * (kind - 1), -125));
        ClickHastily(InWindow(76, 84)); // the fourth row, and then the question's "Open"
        if (GivesLevelUp()) TakeOverBoard();
        if (GameState::IsToolWindowOpen()) Key(kKeyEscape);
    }

    void BeginAgain() {
        m_LastDeed = "Begin again";
        ClickHastily(Tool::Clear);
        if (GivesLevelUp()) TakeOverBoard();
    }

    void LookAtTheMenu() {
        m_LastDeed = "Menu";
        Click(kMenuTab);
        RunFrames(3);
        const Vector2 places[] = {{-115, -10}, {-250, 185}, {55, 193}, {220, 250}, {198, -70}};
        ClickHastily(MenuLayout::GetMiddle() + places[Pick(std::size(places))]);
        EnterEditor();
        const Belongings now = Look();
        m_Has.chosenLevel = now.chosenLevel;
        m_Has.settings = now.settings;
    }

    void EndTheGame() {
        m_LastDeed = "End";
        Begin();
    }

    /// What he has done in the last second may be lost, so he does nothing then.
    void KillTheGame() {
        m_LastDeed = "Kill";
        RunFrames(30);
        PlayerPrefs::Flush(); // the disk is slower than a driven clock
        LevelDraft::Finish();
        const std::filesystem::path home = std::filesystem::path(GetPreferencesPath()).parent_path();
        const TemporaryFolder atThatMoment;
        constexpr auto kAll =
            std::filesystem::copy_options::recursive | std::filesystem::copy_options::overwrite_existing;
        std::filesystem::copy(home, atThatMoment.GetPath(), kAll);
        StopPlayer();
        for (const auto& entry : std::filesystem::directory_iterator(home)) std::filesystem::remove_all(entry);
        std::filesystem::copy(atThatMoment.GetPath(), home, kAll);
        Begin();
    }

    std::mt19937 m_Random{static_cast<unsigned>(GetSeed())};
    Belongings m_Has;
    LevelStore m_SavedBoard; ///< as it was last opened or saved
};

} // namespace

TEST_F(OwnersPlay, CostsNothingThatWasMadeWonOrSet) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::minutes(ReadSetting("PLAY_MINUTES", 0));
    while (m_DeedCount < 14 || Clock::now() < end) {
        DoSomething();
        CompareWithAccount();
        TakeMessages();
        ASSERT_FALSE(HasFailure()) << "Deed " << m_DeedCount << ": " << m_LastDeed;
    }
}

TEST_F(RandomPlay, BreaksNothingInAnySceneAndLeavesNothingBehind) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::minutes(ReadSetting("PLAY_MINUTES", 0));
    for (const int scene : {0, 1, 2, 3}) GoTo(scene); // each keeps what it has needed once
    const Needs before = MeasureInTheMenu();
    for (int visit = 0; visit < 8 || Clock::now() < end; ++visit) {
        SetServer(Pick(2));
        GoTo(visit % 4);
        if (Pick(2)) DoWhatTheSceneIsFor();
        Play(100);
        ASSERT_THAT(TakeOwnFaults(), testing::IsEmpty()) << "Visit " << visit;
        if (visit % 20 != 19) continue;
        const Needs now = MeasureInTheMenu();
        std::cout << FormatString("%d visits: %zu objects, %zu threads, %zu open files, %zu bytes\n", visit + 1,
                                  now.objects, now.threads, now.openFiles, now.bytes);
    }
    const Needs after = MeasureInTheMenu();
    EXPECT_LE(after.objects, before.objects + 30) << "Some pictures and materials stay once they were needed";
    const auto countThreads = [] { return CountFiles("/proc/self/task"); };
    for (int i = 0; i < 100 && countThreads() > before.threads + 1; ++i) // one that has written a file may be ending
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    EXPECT_LE(countThreads(), before.threads + 1) << "The one that streams music starts with it";
    EXPECT_LE(after.openFiles, before.openFiles);
}
