// Whoever plays without any sense, in all scenes, breaks nothing and leaves nothing behind.
// PLAY_MINUTES=60 makes it a long run, and PLAY_SEED=2 another one.

#include "Runtime/Utilities/Text.h"
#include "Tests/Game/Editor/EditorFixture.h"

#include <gmock/gmock.h>

#include <chrono>
#include <filesystem>
#include <malloc.h>
#include <random>

extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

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
    size_t bytes =
        __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : mallinfo2().uordblks;
};

class RandomPlay : public EditorFixture {
protected:
    void SetUp() override { StartGame(); }

    int Pick(int count) { return static_cast<int>(m_Random() % count); }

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

    Needs MeasureInTheMenu() {
        GoTo(1);
        GameState::ChosenLandscape = 0;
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

    std::mt19937 m_Random{static_cast<unsigned>(ReadSetting("PLAY_SEED", 1))};
    bool m_IsDown[2] = {};
};

} // namespace

TEST_F(RandomPlay, BreaksNothingInAnySceneAndLeavesNothingBehind) {
    using Clock = std::chrono::steady_clock;
    const auto end = Clock::now() + std::chrono::minutes(ReadSetting("PLAY_MINUTES", 0));
    for (const int scene : {0, 1, 2, 3}) GoTo(scene); // each keeps what it has needed once
    const Needs before = MeasureInTheMenu();
    for (int visit = 0; visit < 8 || Clock::now() < end; ++visit) {
        GoTo(visit % 4);
        if (Pick(2)) DoWhatTheSceneIsFor();
        Play(100);
        ASSERT_THAT(TakeMessages(), testing::IsEmpty()) << "Visit " << visit;
        if (visit % 20 != 19) continue;
        const Needs now = MeasureInTheMenu();
        std::cout << FormatString("%d visits: %zu objects, %zu threads, %zu open files, %zu bytes\n", visit + 1,
                                  now.objects, now.threads, now.openFiles, now.bytes);
    }
    const Needs after = MeasureInTheMenu();
    EXPECT_LE(after.objects, before.objects + 30) << "Some pictures and materials stay once they were needed";
    EXPECT_LE(after.threads, before.threads + 1) << "The one that streams music starts with it";
    EXPECT_LE(after.openFiles, before.openFiles);
}
