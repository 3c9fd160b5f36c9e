#include "Game/Replay/ReplayEffects.h"
#include "Game/Replay/ReplayTransform.h"
#include "Runtime/Audio/AudioManager.h"
#include "Runtime/Graphics/Screenshot.h" // PIC
#include "Runtime/Utilities/Text.h" // PIC
#include "Runtime/Audio/AudioSource.h"
#include "Tests/Game/Objects/ThingsFixture.h"

#include <gmock/gmock.h>

namespace {

constexpr float kTenthOfAWheel = 1;
constexpr const char* kEffects[] = {"Firework", "TyrePuff", "GoalFireworks"};

/// What a frame shows and sounds like.
struct Moment {
    std::vector<Vector3> points; ///< the middle of each drawn piece, and two points that turn with it
    std::vector<bool> lights;    ///< what is visible, emits or sounds
    std::set<std::string_view> effects;
    int explosions = 0;
    float loudness = 0;
};
using Film = std::vector<Moment>;

class Replay : public ThingsFixture {
protected:
    static constexpr Vector2 kAgain = {450, 434}, kReplay = {512, 516}, kMenu = {432, 26};

    /// A crate falls on a mine before the bike comes; then a bridge, a spring and a stack.
    void LoadCourse() {
        LoadLevel({{"Mine", {-500, 0, 0}},
                   {"Crate", {-500, 1100, 0}},
                   {.kind = "Bridge", .position = {-1640, 0, 0}, .farEnd = Vector3{-1320, 0, 0}},
                   {"Spring", {200, 0, 0}},
                   {"Stack", {2120, 0, 0}}},
                  [](float x) { return x > -1640 && x < -1320 ? -60.0f : 0.0f; });
    }

    /// With the throttle held, to a while behind the flag.
    Film Ride(int framesBehindFlag = 40, const std::function<void()>& steer = [] {}) {
        WaitUntilLive();
        ChooseCast();
        Film film = {Watch()};
        Hold({kKeyUp});
        EXPECT_TRUE(RideUntil([&] {
            if (GameState::Crashed) return true;
            film.push_back(Watch());
            steer();
            Pic("ride", film.size());
            return GameState::Finished && framesBehindFlag-- == 0;
        }));
        EXPECT_TRUE(GameState::Finished) << "Fell at " << film.back().points[0].x;
        Hold({});
        return film;
    }

    Film WatchReplay() {
        Click(kReplay);
        RunFrames();
        Film film;
        for (; GameState::IsReplayShown() && film.size() < 1000; RunFrames()) { film.push_back(Watch());
            Pic("replay", film.size()); }
        return film;
    }

    void Pic(std::string name, size_t n) { // PIC
        if (!getenv("PIC")) return; // PIC
        Camera& c = GetCamera(); // PIC
        if (c.GetEnabled()) SaveScreenshot(FormatString("/tmp/replay-pics/%s%03d.png", name.c_str(), int(n))); // PIC
        c.SetEnabled(n % 12 == 11); // PIC
    } // PIC

    void Click(Vector2 place) {
        Touch(kTouchBegan, place.x, place.y);
        RunFrames();
        Touch(kTouchEnded, place.x, place.y);
        RunFrames();
    }

    Moment Watch() const {
        Moment moment;
        for (const Ref<Transform>& piece : m_Pieces)
            for (const Vector3& offset : {Vector3::kZero, Vector3::kRight, Vector3::kUp})
                moment.points.push_back(piece->GetPosition() + piece->TransformDirection(offset * 10));
        for (const Ref<Renderer>& renderer : m_Renderers) moment.lights.push_back(renderer->GetEnabled());
        for (const Ref<AudioSource>& source : m_Sources) moment.lights.push_back(source->GetIsPlaying());
        moment.lights.push_back(m_Dust->GetEmit());
        for (const char* effect : kEffects)
            if (FindGameObject(effect)) moment.effects.insert(effect);
        for (const Ref<ExplosionController>& bomb : m_Bombs) moment.explosions += bomb->GetExplosionCount();
        for (const float sample : GetAudioManager().GetFrameSound()) moment.loudness += sample * sample;
        return moment;
    }

    static float GetLargestGap(const Moment& a, const Moment& b) {
        float gap = 0;
        for (size_t i = 0; i < a.points.size(); ++i) gap = std::max(gap, Distance(a.points[i], b.points.at(i)));
        return gap;
    }

    static void ExpectSame(const Film& ride, const Film& replay) {
        ASSERT_GE(replay.size() + 1, ride.size());
        float largest = 0; // PIC
        for (size_t frame = 1; frame + 1 < ride.size(); ++frame) {
            largest = std::max(largest, GetLargestGap(ride[frame], replay[frame])); // PIC
            if (getenv("LOUD") && frame % 4 == 0) printf("%zu x=%.0f y=%.0f %.2f %.2f  %d %d\n", frame, ride[frame].points[0].x, ride[frame].points[0].y, ride[frame].loudness, replay[frame].loudness, ride[frame].explosions, replay[frame].explosions); // PIC
            ASSERT_LT(GetLargestGap(ride[frame], replay[frame]), kTenthOfAWheel) << "Frame " << frame;
            ASSERT_EQ(ride[frame].explosions - ride[0].explosions, replay[frame].explosions - replay[0].explosions);
            ASSERT_EQ(ride[frame].lights, replay[frame].lights) << "Frame " << frame;
        }
        printf("largest %f\n", largest); // PIC
    }

    void ChooseCast() {
        m_Pieces = {}, m_Renderers = {}, m_Sources = {}, m_Bombs = {};
        ScriptArray<Ref<GameObject>> roots = {Script::Find(GameTexts::kBike)};
        for (const Ref<EditableObject>& thing : Things::FindAll()) roots.Push(thing->GetGameObject());
        for (const Ref<GameObject>& root : roots) {
            for (const Ref<MeshRenderer>& renderer : Script::GetComponentsInChildren<MeshRenderer>(root)) {
                m_Renderers.Push(renderer);
                m_Pieces.Push(Script::GetTransform(renderer));
            }
            std::ranges::copy(Script::GetComponentsInChildren<AudioSource>(root), std::back_inserter(m_Sources));
            std::ranges::copy(Script::GetComponentsInChildren<ExplosionController>(root), std::back_inserter(m_Bombs));
        }
        m_Pieces.Push(Script::GetTransform(GetCamera()));
        m_Dust = Script::GetComponent<ParticleEmitter>(Script::Find("Bike/Dust"));
    }

private:
    ScriptArray<Ref<Transform>> m_Pieces;
    ScriptArray<Ref<Renderer>> m_Renderers;
    ScriptArray<Ref<AudioSource>> m_Sources;
    ScriptArray<Ref<ExplosionController>> m_Bombs;
    Ref<ParticleEmitter> m_Dust;
};

} // namespace

TEST_F(Replay, ShowsAndSoundsLikeTheRideTwiceInARow) {
    LoadCourse();
    const Film ride = Ride();
    for (int showing = 0; showing < 2; ++showing) {
        RunFrames(120);
        const Film replay = WatchReplay();
        ExpectSame(ride, replay);
    }
    if (getenv("PIC")) TakePicture("/tmp/replay-pics/panel.png"); // PIC
}

TEST_F(Replay, AgainRidesAsIfNoneHadBeenShown) {
    const auto rideAgain = [&](bool watchesReplay) {
        LoadCourse();
        Ride();
        if (watchesReplay) WatchReplay();
        Click(kAgain);
        return Ride();
    };
    const Film plain = rideAgain(false), second = rideAgain(true);
    ASSERT_EQ(plain.size(), second.size());
    for (size_t frame = 0; frame < plain.size(); frame += 10) printf("%zu %f %f\n", frame, Distance(plain[frame].points[0], second[frame].points[0]), GetLargestGap(plain[frame], second[frame])); // PIC
    ExpectSame(second, WatchReplay());
}

TEST_F(Replay, AKeyOrTouchEndsItAndDoesNothingElse) {
    StartRide();
    PutBike({kEnd - 400, 0, 0});
    Ride(10);
    const Ref<Rigidbody> bike = GetBike();
    const std::function<void()> interruptions[] = {
        [&] { Hold({'r'}); },   [&] { Hold({kKeyEscape}); }, [&] { Click(kAgain); },
        [&] { Click(kMenu); }, [&] { Click(kReplay); },
    };
    for (const auto& interrupt : interruptions) {
        Click(kReplay);
        RunFrames(5);
        ASSERT_TRUE(GameState::IsReplayShown());
        interrupt();
        RunFrames(4);
        Hold({});
        ASSERT_TRUE(bike);
        EXPECT_FALSE(GameState::IsReplayShown());
        EXPECT_FALSE(GameState::Crashed);
        EXPECT_GT(bike->GetPosition().x, kEnd);
        EXPECT_FALSE(bike->GetIsKinematic());
    }
}

TEST_F(Replay, HasTheBikeThatWasWreckedBehindTheFlag) {
    StartGame();
    const Film ride = Ride(5);
    Hold({kKeyEscape});
    RunFrames(30);
    ASSERT_NE(FindGameObject(GameTexts::kWreck), nullptr);
    const Vector3 rider = GetBody(GameTexts::kPelvis).GetPosition();

    ExpectSame(ride, WatchReplay());
    EXPECT_NE(FindGameObject(GameTexts::kWreck), nullptr);
    EXPECT_EQ(FindGameObject(GameTexts::kBike), nullptr);
    EXPECT_LT(Distance(GetBody(GameTexts::kPelvis).GetPosition(), rider), 50);

    Click(kAgain);
    Ride();
}

TEST_F(Replay, HasTheFireworksOfASomersaultAndAFlatTyre) {
    LoadLevel({{.kind = "Kicker", .position = {-1000, 0, 0}, .isFixed = true}, {"Spikes", {2100, 0, 0}, true}});
    const Film ride = Ride(20, [&, phase = 0]() mutable {
        if (phase == 0 && GetBike().GetPosition().x > -930) ++phase, Hold({kKeyLeft});
        if (phase == 1 && GetPitch() < -90) ++phase;
        if (phase == 2 && GetPitch() > -90) ++phase, Hold({kKeyUp});
    });
    RunFrames(150);
    const Film replay = WatchReplay();
    ExpectSame(ride, replay);
    for (const char* effect : kEffects) {
        const auto isShown = [&](const Moment& moment) { return moment.effects.contains(effect); };
        EXPECT_TRUE(std::ranges::any_of(ride, isShown)) << effect;
        EXPECT_TRUE(std::ranges::any_of(replay, isShown)) << effect;
    }
}

TEST_F(Replay, APauseHoldsIt) {
    StartGame();
    const Film ride = Ride(0);
    Click(kReplay);
    RunFrames(51);
    ReplayManager::Instance->ReplayPaused = true;
    RunFrames(20);
    EXPECT_LT(GetLargestGap(Watch(), ride[50]), kTenthOfAWheel);
    ReplayManager::Instance->ReplayPaused = false;
    RunFrames(10);
    EXPECT_LT(GetLargestGap(Watch(), ride[60]), kTenthOfAWheel);
    EXPECT_EQ(Watch().lights, ride[60].lights);
}

TEST_F(Replay, ALongRideKeepsItsBeginning) {
    StartGame();
    ReplayManager::Instance->MaxFrames = 100;
    Film ride = Ride();
    EXPECT_LE(Script::GetComponent<ReplayTransform>(GetBike())->Frames.GetLength(), 100u);
    const Film replay = WatchReplay();
    EXPECT_NEAR(static_cast<double>(replay.size()), 100, 1);
    ride.resize(100);
    ExpectSame(ride, replay);
    EXPECT_GT(GetBike().GetPosition().x, kEnd);
}

TEST(ReplayTrack, BlendsBetweenSamplesAtAnyFrameRateAndKeepsARestShort) {
    ReplayTrack<ReplayTransformFrame> track;
    track.Reset(100);
    EXPECT_FALSE(track.GetSample(0));
    for (float time = 0; time <= 20; ++time) track.AddSample({{std::max(time - 15, 0.0f), 0, 0}, {}, time});
    EXPECT_EQ(track.GetLength(), 7u);
    for (const float time : {0.0f, 14.5f, 15.25f, 19.5f, 30.0f})
        EXPECT_FLOAT_EQ(track.GetSample(time)->Position.x, std::clamp(time - 15, 0.0f, 5.0f)) << time;
}

TEST_F(Replay, DISABLED_Long) { // PIC
    std::vector<Thing> things; // PIC
    for (int i = 0; i < 96; ++i) things.push_back({i % 3 ? "Crate" : "Roller", {-1800.f + 80 * (i % 48), 70.f * (i / 48), 0}}); // PIC
    for (int i = 0; i < 6; ++i) things.push_back({.kind = "Bridge", .position = {-1800.f + 600 * i, 400, 0}, .farEnd = Vector3{-1300.f + 600 * i, 400, 0}}); // PIC
    LoadLevel(things); // PIC
    auto ms = [](auto f) { timespec a, b; clock_gettime(CLOCK_THREAD_CPUTIME_ID, &a); f(); clock_gettime(CLOCK_THREAD_CPUTIME_ID, &b); return (b.tv_sec - a.tv_sec) * 1e3 + (b.tv_nsec - a.tv_nsec) / 1e6; }; // PIC
    double first = 0; while (!GameState::IsRideLive()) first = ms([&] { RunFrames(); }); // PIC
    auto& m = *ReplayManager::Instance; // PIC
    m.SetEnabled(false); double rec = 0, frame = 0; // PIC
    for (int i = 0; i < 200; ++i) { frame += ms([&] { RunFrames(); }); rec += ms([&] { m.LateUpdate(); }); } // PIC
    printf("first %f frame %f rec %f\n", first, frame / 200, rec / 200); // PIC
    StartGame(); WaitUntilLive(); // PIC
    for (int minute = 0; minute < 10; ++minute) { for (int i = 0; i < 45; ++i) { Hold({kKeyLeft}); RunFrames(10); Hold({}); RunFrames(30); } // PIC
        printf("%d crashed %d frames %d ", minute, GameState::Crashed, ReplayManager::Instance->GetFrameCount()); fflush(stdout); if (system(FormatString("grep VmRSS /proc/%d/status", getpid()).c_str())) {} } // PIC
} // PIC
