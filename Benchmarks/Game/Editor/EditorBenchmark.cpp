// The editor with a full level. With the real GL: dragging, another landscape, and saving. With the one that does
// nothing: the game's own time while nothing is touched.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Game/RunningGame.h"
#include "Game/Editor/GameHud.h"
#include "Game/GameState.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Runtime/Engine/FrameProfile.h"

namespace {

constexpr int kFrames = 200, kRepeats = 9;

/// Every kind in turn, one above each point of a flat ground.
LevelStore MakeFullLevel() {
    LevelStore level("Full");
    for (int i = 0; i <= GameState::kMostWeight; ++i) level.Points.Push(Vector3(40 * i - 2200, 0, 0));
    for (int i = 0; i < GameState::kMostWeight; ++i) {
        const ThingName name = {.kind = i % static_cast<int>(kThingKinds.size()), .serial = i + 1};
        level.Records.Push(
            {.Name = name.ToText(), .Position = level.Points[i] + Vector3(0, i % 3 * 200, 0), .Euler = {}});
    }
    return level;
}

double Touch(RunningGame& game, TouchPhase phase, Vector2 pixel) {
    game.Send(TouchEvent{.phase = phase, .position = pixel});
    return game.RunFrame();
}

/// Up to the frame that shows what came of it. The user has seen the button.
double Click(RunningGame& game, Tool tool) {
    constexpr int kFramesOfGlance = 9;
    for (int i = 0; i < kFramesOfGlance; ++i) game.RunFrame();
    const Rect place = EditorToolbar::GetPlace(tool);
    Touch(game, kTouchBegan, {place.x + 1, place.y + 1});
    return Touch(game, kTouchEnded, {place.x + 1, place.y + 1}) + game.RunFrame();
}

double Save(RunningGame& game) {
    Click(game, Tool::Save);
    for (const bool isDown : {true, false}) game.Send(KeyEvent{kKeyReturn, isDown});
    double time = 0;
    while (GameState::SaveWindowOpen) time += std::max(game.RunFrame(), 1000.0 / 30); // a frame is never shorter
    return time;
}

double MedianOf(int count, const std::function<double(int)>& measure) {
    std::vector<double> values;
    for (int i = 0; i < count; ++i) values.push_back(measure(i));
    return Median(values);
}

void TimeWork(RunningGame& game) {
    Touch(game, kTouchBegan, {512, 338});
    const double drag = MedianOf(kFrames, [&](int i) { return Touch(game, kTouchMoved, Vector2(512 + i, 300 + i)); });
    if (GameState::Selection.empty()) throw std::runtime_error("No thing was dragged.");
    Touch(game, kTouchEnded, {512, 338});
    ReportFigure("Editor: a frame of dragging", drag, "ms  bar 33 ms");
    ReportFigure("Editor: another landscape", MedianOf(kRepeats, [&](int) { return Click(game, Tool::Scenery); }),
                 "ms  bar 500 ms");
    ReportFigure("Editor: saving", MedianOf(kRepeats, [&](int) { return Save(game); }), "ms  bar 500 ms");
}

void TimeRest(RunningGame& game) {
    const FrameProfile profile;
    const size_t before = GetAllocationCount();
    const double time = MedianOf(kFrames, [&](int) { return game.RunFrame(); });
    const auto allocations = static_cast<double>(GetAllocationCount() - before);
    for (int work = 0; work < FrameProfile::kWorkCount; ++work)
        ReportFigure(std::string("Editor at rest: ") + FrameProfile::kNames[work],
                     profile.GetMilliseconds(static_cast<FrameProfile::Work>(work)) / kFrames, "ms");
    ReportFigure("Editor at rest: all but GL", time, "ms  bar 1 ms");
    ReportFigure("Editor at rest: a frame", allocations / kFrames, "allocations");
}

} // namespace

void BenchmarkEditor() {
    const bool isGLIdle = IsGLIdle();
    {
        RunningGame game;
        while (!GameState::Running) game.RunFrame();
        Application::LoadLevel("Editor");
        MedianOf(kRepeats, [&](int) { return game.RunFrame(); });
        Script::GetComponent<EditedLevel>(Script::Find("HUD"))->Build(MakeFullLevel(), EditedLevel::Source::Draft);
        MedianOf(kRepeats, [&](int) { return game.RunFrame(); });
        isGLIdle ? TimeRest(game) : TimeWork(game);
    }
    if (!isGLIdle) RunAgainWithGL("libidlegl.so", "Editor");
}
