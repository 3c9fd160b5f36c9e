// A frame of a scene with nothing in it: what the player itself costs, from taking the events to the end of the frame.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Pairs.h"
#include "Platform/Clock.h"
#include "Runtime/Engine/Player.h"
#include "Tests/DataFolder.h"

#include <chrono>
#include <cstdlib>

using namespace Nuvak;

void BenchmarkFrames() {
    const DataFolder data(R"(
BuildSettings: {levels: [Levels/Empty]}
--- # Levels/Empty
objects: []
)");
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    DrivenClock clock;
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    const auto runFrames = [&](int count) {
        for (int i = 0; i < count; ++i) {
            player->RunFrame();
            clock.Advance(1.0 / 30);
        }
    };
    runFrames(100);

    constexpr int kFrames = 100'000;
    const size_t allocationsBefore = GetAllocationCount();
    const auto start = std::chrono::steady_clock::now();
    runFrames(kFrames);
    const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
    const size_t allocations = GetAllocationCount() - allocationsBefore;
    ReportFigure("Frame of an empty scene", time.count() / kFrames, "microseconds");
    ReportFigure("Frame of an empty scene", double(allocations) / kFrames, "allocations");
}
