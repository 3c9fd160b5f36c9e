// From the start of the player's process to the first frame of the game, and what that time is made of. Each stage is a
// process that goes one step further than the one before; they take turns, and the medians are subtracted. Every time
// includes the end of its process, so the sum is a little more than a person waits.

#include "Benchmarks/Pairs.h"
#include "Platform/Folders.h"
#include "Tests/DataFolder.h"

#include <cstdlib>
#include <stdexcept>
#include <utility>
#include <vector>

using namespace Nuvak;

namespace {

struct Stage {
    const char* name;
    std::string command;
    std::vector<double> milliseconds = {};

    void Run() {
        milliseconds.push_back(MillisecondsOf([&] {
            if (std::system((command + " >/dev/null").c_str()) != 0) throw std::runtime_error(command + " failed");
        }));
    }
};

} // namespace

void BenchmarkStartUp() {
    const DataFolder game, empty("BuildSettings: {levels: [Levels/Empty]}\n--- # Levels/Empty\nobjects: []");
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    setenv("PLAYER", (GetBundlePath() + "/player").c_str(), true);
    setenv("GAME", game.GetPath().c_str(), true);
    setenv("EMPTY", empty.GetPath().c_str(), true);

    // A frame is shown when the next begins, so it takes two to see one.
    Stage stages[] = {
        {"Start-up: the process and its libraries", R"("$PLAYER" --help)"},
        {"Start-up: GL driver, window and managers", R"("$PLAYER" --data "$EMPTY" --frames 0)"},
        {"Start-up: loading the level", R"("$PLAYER" --data "$GAME" --frames 0)"},
        {"Start-up: its first two frames", R"("$PLAYER" --data "$GAME" --frames 2)"},
        {"Start-up: the driver's shaders, only the first time",
         R"(MESA_SHADER_CACHE_DISABLE=true "$PLAYER" --data "$GAME" --frames 2)"},
    };
    for (int round = 0; round < 11; ++round)
        for (Stage& stage : stages) stage.Run();

    double before = 0;
    for (const Stage& stage : stages) {
        const double time = Median(stage.milliseconds);
        ReportRest(stage.name, time - std::exchange(before, time));
    }
    ReportFigure("Start-up to the first frame", Median(stages[3].milliseconds), "ms  bar 500 ms");
    ReportFigure("Start-up to the first frame, the first time", before, "ms  bar 500 ms");
}
