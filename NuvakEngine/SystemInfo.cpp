#include "NuvakEngine/SystemInfo.h"

#include "Platform/Clock.h"
#include "Platform/SystemServices.h"
#include "Runtime/GfxDevice/GraphicsCaps.h"

int SystemInfo::GetProcessorCount() { return ::GetProcessorCount(); }

bool SystemInfo::GetSupportsImageEffects() {
    const GraphicsCaps& caps = gGraphicsCaps;
    return caps.hasRenderTextures && caps.nonPowerOfTwoLevel != kNonPowerOfTwoNone;
}

std::tm SystemClock::GetNow() {
    const auto seconds = static_cast<std::time_t>(CalendarSeconds());
    std::tm now = {};
    localtime_r(&seconds, &now);
    return now;
}
