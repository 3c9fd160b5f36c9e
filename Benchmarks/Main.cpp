// `benchmarks` runs all benchmarks, `benchmarks WORD...` those with one of the words in their name.

#include "Benchmarks/Pairs.h"
#include "Game/Scripts.h"
#include "Runtime/Engine/Engine.h"
#include "Runtime/Terrain/TerrainCollider.h"
#include "Runtime/Terrain/TerrainData.h"
#include "Runtime/Utilities/LogReporter.h"

#include <GLES/gl.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include <sys/wait.h>
#include <unistd.h>

double Median(std::vector<double> values) {
    std::ranges::nth_element(values, values.begin() + values.size() / 2);
    return values[values.size() / 2];
}

double MillisecondsOf(const std::function<void()>& work, const std::function<void()>& prepare) {
    if (prepare) prepare();
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

void ComparePairs(std::string_view name, double bar, int pairs, const std::function<void()>& engine,
                  const std::function<void()>& bare, const std::function<void()>& prepare) {
    std::vector<double> engineTimes, bareTimes, ratios;
    for (int pair = -1; pair < pairs; ++pair) {
        const double engineTime = MillisecondsOf(engine, prepare);
        const double bareTime = MillisecondsOf(bare, prepare);
        if (pair < 0) continue;
        engineTimes.push_back(engineTime);
        bareTimes.push_back(bareTime);
        ratios.push_back(engineTime / bareTime);
    }
    const double ratio = Median(ratios);
    std::printf("%-56.*s %9.3f ms  bare %9.3f ms  ratio %5.2f  bar %4.2f  %s\n", static_cast<int>(name.size()),
                name.data(), Median(engineTimes), Median(bareTimes), ratio, bar, ratio <= bar ? "ok" : "SLOW");
}

void ReportFigure(std::string_view name, double value, std::string_view unit) {
    std::printf("%-56.*s %9.3f %.*s\n", static_cast<int>(name.size()), name.data(), value,
                static_cast<int>(unit.size()), unit.data());
}

void RunAgainWithGL(std::string_view library, std::string_view benchmark) {
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command = "LD_PRELOAD='" + (program.parent_path() / library).string() + "' '" + program.string() +
                                "' '" + std::string(benchmark) + "'";
    std::fflush(stdout);
    if (std::system(command.c_str()) != 0) std::printf("This didn't run: %s\n", command.c_str());
}

// Only that library answers without a window.
bool IsGLIdle() { return glGetString(GL_VERSION) != nullptr; }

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
        benchmark.run();
        std::exit(0);
    }
    int status = -1;
    wait(&status);
    if (status != 0) std::printf("%s didn't come to its end.\n", std::string(benchmark.name).c_str());
    return status == 0;
}

int main(int argumentCount, char** arguments) {
    SetConsoleOutputStream(stdout);
    RegisterClasses<TerrainData, TerrainCollider>();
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
