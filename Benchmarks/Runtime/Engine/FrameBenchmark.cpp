// A frame of a scene with nothing in it: what the player itself costs, from taking the events to the end of the frame.

#include "Benchmarks/Pairs.h"
#include "Platform/Clock.h"
#include "Runtime/Engine/Player.h"
#include "Tests/DataFolder.h"

#include <chrono>
#include <cstdlib>
#include <new>

static thread_local int allocations = 0;

void* operator new(size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, size_t) noexcept { std::free(memory); }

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
    allocations = 0;
    const auto start = std::chrono::steady_clock::now();
    runFrames(kFrames);
    const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
    ReportFigure("Frame of an empty scene", time.count() / kFrames, "microseconds");
    ReportFigure("Frame of an empty scene", double(allocations) / kFrames, "allocations");
}
