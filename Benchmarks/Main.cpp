// `benchmarks` runs all benchmarks, `benchmarks WORD...` those with one of the words in their name.

#include "NuvakEngine/Game.h"
#include "Runtime/Engine/Engine.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <exception>
#include <string>
#include <string_view>
#include <vector>

#include <sys/wait.h>
#include <unistd.h>

using namespace Nuvak;

struct Benchmark {
    std::string_view name;
    void (*run)();
};

// One function of each file below this folder, in the order of the rooms.
void BenchmarkVertexKernels();
void BenchmarkTransforms();
void BenchmarkDraws();
void BenchmarkImageFiles();
void BenchmarkMixer();
void BenchmarkLevelReading();
void BenchmarkScripts();
void BenchmarkDownloads();
void BenchmarkRenderLoop();
void BenchmarkPhysics();
void BenchmarkParticles();
void BenchmarkAnimation();
void BenchmarkGUI();
void BenchmarkNetwork();
void BenchmarkCrowds();
void BenchmarkFrames();
void BenchmarkLevelChanges();
void BenchmarkExplosions();
void BenchmarkRide();
void BenchmarkEditor();
void BenchmarkStartUp();

static constexpr Benchmark kBenchmarks[] = {
    {"Vertex kernels", BenchmarkVertexKernels},
    {"Transforms", BenchmarkTransforms},
    {"Small draws", BenchmarkDraws},
    {"Image files", BenchmarkImageFiles},
    {"Mixer", BenchmarkMixer},
    {"Level reading", BenchmarkLevelReading},
    {"Scripts", BenchmarkScripts},
    {"Downloads", BenchmarkDownloads},
    {"Render loop", BenchmarkRenderLoop},
    {"Physics", BenchmarkPhysics},
    {"Particles", BenchmarkParticles},
    {"Animation", BenchmarkAnimation},
    {"GUI", BenchmarkGUI},
    {"Network", BenchmarkNetwork},
    {"Crowds", BenchmarkCrowds},
    {"Frames", BenchmarkFrames},
    {"Level changes", BenchmarkLevelChanges},
    {"Explosions", BenchmarkExplosions},
    {"Ride", BenchmarkRide},
    {"Editor", BenchmarkEditor},
    {"Start-up", BenchmarkStartUp},
};

/// So that none finds the heap, the threads or the environment that another one has left.
static bool RunInOwnProcess(const Benchmark& benchmark) {
    std::fflush(stdout);
    if (fork() == 0) {
        try {
            benchmark.run();
        } catch (const std::exception& exception) {
            std::printf("FAILED: %s\n", exception.what());
            std::exit(1);
        }
        std::exit(0);
    }
    int status = -1;
    wait(&status);
    if (status != 0) std::printf("%s didn't come to its end.\n", std::string(benchmark.name).c_str());
    return status == 0;
}

int main(int argumentCount, char** arguments) {
    SetConsoleOutputStream(stdout);
    InitializeEngine();
    RegisterGameScripts();

    const std::vector<std::string_view> words(arguments + 1, arguments + argumentCount);
    bool isComplete = true;
    for (const Benchmark& benchmark : kBenchmarks)
        if (words.empty() || std::ranges::any_of(words, [&](std::string_view word) {
                return benchmark.name.find(word) != std::string_view::npos;
            }))
            isComplete &= RunInOwnProcess(benchmark);
    return isComplete ? 0 : 1;
}
