// Whoever plays without any sense, in all scenes and at times with a server that has none either, breaks nothing and
// leaves nothing behind.
// PLAY_MINUTES=60 makes it a long run, and PLAY_SEED=2 another one.

#include "Game/Menus/MenuLayout.h"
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

} // namespace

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
