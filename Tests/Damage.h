// Damaged copies of valid files. Every run makes the same ones; `--gtest_repeat=N` goes on to new ones, and so does
// `--gtest_random_seed=N`.
#pragma once

#include "Runtime/Utilities/LogReporter.h"

#include <string>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// One to three bytes or words changed, or the end cut off. Half of the cut files have a header of a serialised file
/// that agrees.
std::string Damage(std::string bytes);

/// Keeps the reports of thousands of damaged files off the console while it lives.
class SilentConsole {
public:
    SilentConsole() { SetConsoleOutputStream(nullptr); }
    ~SilentConsole() { SetConsoleOutputStream(stdout); }
};

/// Fails the test when memory is asked for, while it lives, in a piece that no small file has a reason for.
class NoHugeAllocations {
public:
    NoHugeAllocations();
    ~NoHugeAllocations();
};

} // namespace Tests
} // namespace Nuvak
