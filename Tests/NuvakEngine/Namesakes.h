// Scripts that are called like classes of the engine. They have a file of their own, as those are seen in the test's.
#pragma once

#include <string>

/// A line for each script that has started.
extern std::string namesakesThatStarted;

void RegisterNamesakes();
