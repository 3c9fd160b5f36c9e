#include "NuvakEngine/SystemInfo.h"

#include "Platform/Clock.h"
#include "Platform/SystemServices.h"
#include "Runtime/Camera/ImageFilters.h"

namespace Nuvak {

int SystemInfo::GetProcessorCount() { return Nuvak::GetProcessorCount(); }

bool SystemInfo::GetSupportsImageEffects() { return ImageFilters::AreSupported(); }

std::tm SystemClock::GetNow() {
    const auto seconds = static_cast<std::time_t>(CalendarSeconds());
    std::tm now = {};
    localtime_r(&seconds, &now);
    return now;
}

} // namespace Nuvak
