// The game as it is played: the first level with the throttle held, in each landscape, on two cores and without a
// graphics card. With the real GL it tells how long frames take; with the one that does nothing, where the game's own
// time goes. Then the fullest level that the editor allows.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Game/RunningGame.h"
#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Runtime/Engine/FrameProfile.h"

#include <algorithm>

namespace {

constexpr const char* kLandscapes[GameState::kLandscapeCount] = {"mountain", "desert", "volcano"};
constexpr size_t kLongestRide = 900, kFramesOfFireworks = 45, kFramesOfFullestLevel = 600;

class Game : public RunningGame {
public:
    Game() {
        while (!GameState::IsRideLive()) RunFrame();
    }

    /// In milliseconds, up to its first frame.
    double LoadRide(int landscape) {
        GameState::ChosenLandscape = landscape;
        Application::LoadLevel("Ride");
        const double time = RunFrame();
        while (!GameState::IsRideLive()) RunFrame();
        return time;
    }

    /// Calls `runFrame` from the start to the flag.
    void Ride(const std::function<void()>& runFrame) {
        Send(KeyEvent{kKeyUp, true});
        for (size_t frame = 0; !GameState::Finished; ++frame) {
            if (frame == kLongestRide) throw std::runtime_error("The bike didn't arrive.");
            runFrame();
        }
        Send(KeyEvent{kKeyUp, false});
    }
};

void ReportFrames(std::vector<double> times, const std::string& name) {
    std::ranges::sort(times);
    ReportFigure(name + "median frame", Median(times), "ms");
    ReportFigure(name + "99 of 100 frames", times[times.size() * 99 / 100], "ms  bar 33 ms");
    ReportFigure(name + "longest frame", times.back(), "ms");
}

void TimeFrames(Game& game, const std::string& name) {
    std::vector<double> times;
    game.Ride([&] { times.push_back(game.RunFrame()); });
    for (size_t frame = 0; frame < kFramesOfFireworks; ++frame) times.push_back(game.RunFrame());
    ReportFrames(times, name);
}

/// Every kind in turn, loose where it can be, in two layers. The upper one falls on the lower, and sets mines off.
LevelStore MakeFullestLevel() {
    constexpr float kEnd = 2200, kFirstX = -1900, kApart = 72, kLayerHeight = 250, kBridgeLength = 400;
    LevelStore level("Fullest");
    for (float x = -kEnd; x <= kEnd; x += 40) level.Points.Push({x, 0, 0});
    for (int serial = 0; serial < GameState::kMostWeight; ++serial) {
        const auto turn = static_cast<size_t>(serial), kinds = kThingKinds.size();
        const size_t kind = (turn + turn / kinds) % kinds; // in both layers
        ThingName name = {.kind = static_cast<int>(kind), .serial = serial};
        Vector3 place = {kFirstX + kApart * static_cast<float>(serial / 2), serial % 2 ? kLayerHeight : 0, 0};
        if (kThingKinds[kind].name == "Bridge") {
            place.y = kLayerHeight / 2;
            name.farEnd = {place + Vector3::kRight * kBridgeLength, true};
        }
        level.Records.Push({.Name = name.ToText(), .Position = place, .Euler = {}});
    }
    return level;
}

/// With the throttle held, through whatever crashes come of that.
void TimeFullestLevel(Game& game) {
    const LevelStore level = MakeFullestLevel();
    if (!level.Write(LevelStore::kOwn)) throw std::runtime_error("The fullest level wasn't written.");
    GameState::ChosenLevel = level.LevelName;
    GameState::ChosenLevelKind = LevelStore::kOwn;
    const std::string name = "Ride, fullest level: ";
    ReportFigure(name + "to its first frame", game.LoadRide(0), "ms  bar 500 ms");
    game.Send(KeyEvent{kKeyUp, true});
    std::vector<double> times;
    while (times.size() < kFramesOfFullestLevel) times.push_back(game.RunFrame());
    ReportFrames(times, name);
}

void SplitFrames(Game& game, const std::string& name) {
    std::vector<double> allocations;
    allocations.reserve(kLongestRide);
    const FrameProfile profile;
    game.Ride([&] {
        const size_t before = GetAllocationCount();
        game.RunFrame();
        allocations.push_back(static_cast<double>(GetAllocationCount() - before));
    });

    double ownTime = 0;
    for (int index = 0; index < FrameProfile::kWorkCount; ++index) {
        const auto work = static_cast<FrameProfile::Work>(index);
        const double time = profile.GetMilliseconds(work) / static_cast<double>(allocations.size());
        ReportFigure(name + FrameProfile::kNames[work], time, "ms");
        if (work != FrameProfile::kPhysics) ownTime += time;
    }
    ReportFigure(name + "all but physics and GL", ownTime, "ms  bar 1 ms");
    ReportFigure(name + "median frame", Median(allocations), "allocations  bar 0");
}

} // namespace

void BenchmarkRide() {
    const bool isGLIdle = IsGLIdle();
    {
        Game game;
        for (int landscape = 0; landscape < GameState::kLandscapeCount; ++landscape) {
            const std::string name = std::string("Ride, ") + kLandscapes[landscape] + ": ";
            const double loadTime = game.LoadRide(landscape);
            if (isGLIdle) {
                SplitFrames(game, name);
            } else {
                ReportFigure(name + "next level to its first frame", loadTime, "ms  bar 250 ms");
                TimeFrames(game, name);
            }
        }
        if (!isGLIdle) TimeFullestLevel(game);
    }
    if (!isGLIdle) RunAgainWithGL("libidlegl.so", "Ride");
}
