#include "Benchmarks/Pairs.h"

#include "Runtime/GfxDevice/GL.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

static void PrintFigure(std::string_view name, double value, std::string_view unit) {
    std::printf("%-56.*s %9.3f %.*s\n", static_cast<int>(name.size()), name.data(), value,
                static_cast<int>(unit.size()), unit.data());
}

static void CheckTime(std::string_view name, double time) {
    constexpr double kLeast = 1e-4; // the clock itself takes that long
    if (!(time >= kLeast)) throw std::runtime_error('"' + std::string(name) + "\" has measured nothing.");
}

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
    ReportRatio(name, Median(engineTimes), "bare", Median(bareTimes), Median(ratios), bar);
}

void ReportRatio(std::string_view name, double milliseconds, std::string_view otherName, double otherMilliseconds,
                 double ratio, double bar) {
    std::printf("%-56.*s %9.3f ms  %.*s %9.3f ms  ratio %5.2f  bar %4.2f  %s\n", static_cast<int>(name.size()),
                name.data(), milliseconds, static_cast<int>(otherName.size()), otherName.data(), otherMilliseconds,
                ratio, bar, ratio <= bar ? "ok" : "SLOW");
}

void ReportFigure(std::string_view name, double value, std::string_view unit) {
    if (unit.starts_with("ms") || unit.starts_with("microseconds")) CheckTime(name, value);
    PrintFigure(name, value, unit);
}

void ReportRest(std::string_view name, double milliseconds) { PrintFigure(name, milliseconds, "ms"); }

void RunAgainWithGL(std::string_view library, std::string_view benchmark) {
    const std::filesystem::path program = std::filesystem::read_symlink("/proc/self/exe");
    const std::string command = "LD_PRELOAD='" + (program.parent_path() / library).string() + "' '" + program.string() +
                                "' '" + std::string(benchmark) + "'";
    std::fflush(stdout);
    if (std::system(command.c_str()) != 0) throw std::runtime_error("This didn't run: " + command);
}

// Only that library answers without a window.
bool IsGLIdle() { return glGetString(GL_VERSION) != nullptr; }
