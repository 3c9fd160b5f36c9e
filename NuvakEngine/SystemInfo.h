#pragma once

#include <ctime>

namespace Nuvak {

namespace SystemInfo {

int GetProcessorCount();
/// Whether the device can draw into a texture as large as the screen.
bool GetSupportsImageEffects();

} // namespace SystemInfo

namespace SystemClock {

/// The local date and time.
std::tm GetNow();

} // namespace SystemClock

} // namespace Nuvak
