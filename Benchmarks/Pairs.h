// A benchmark runs the engine's way and the bare way in turn, in pairs, and reports the median of the pairs' ratios:
// blocks one after the other would measure only the machine's mood. A time of nothing throws, by its name: what it
// should have measured didn't happen.
#pragma once

#include <functional>
#include <string_view>
#include <vector>

/// Times `engine` and `bare` in `pairs` alternating runs after one run of each that isn't counted, and prints both
/// medians, the median ratio and the bar. `prepare`, where given, runs before each of them, untimed.
void ComparePairs(std::string_view name, double bar, int pairs, const std::function<void()>& engine,
                  const std::function<void()>& bare, const std::function<void()>& prepare = {});

/// The line that this prints.
void ReportRatio(std::string_view name, double milliseconds, std::string_view otherName, double otherMilliseconds,
                 double ratio, double bar);

double Median(std::vector<double> values);
/// Of one run.
double MillisecondsOf(const std::function<void()>& work, const std::function<void()>& prepare = {});

/// A number that has no bare twin, printed in the same form.
void ReportFigure(std::string_view name, double value, std::string_view unit);
/// What is left of a time without its parts. It may be nothing.
void ReportRest(std::string_view name, double milliseconds);

/// Runs a benchmark in another process, with a library from this program's folder loaded in front of the real GL.
void RunAgainWithGL(std::string_view library, std::string_view benchmark);
/// Whether that is the library that does nothing.
bool IsGLIdle();

/// Keeps the compiler from dropping the work that led to `value`.
template <class T> void KeepResult(const T& value) { asm volatile("" : : "r,m"(value) : "memory"); }
