#include "Runtime/Engine/PlayerLoop.h"

#include "Platform/Window.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Input/TouchInput.h"
#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Utilities/FrameArena.h"

#include <algorithm>

namespace {

constexpr int kHighestFrameRate = 30;

int s_TargetFrameRate = -1;

void PresentPreviousFrame(Window& window) {
    window.Present();
    GetGfxDevice().GetStats().ResetFrame();
}

} // namespace

void SetTargetFrameRate(int framesPerSecond) { s_TargetFrameRate = framesPerSecond; }
int GetTargetFrameRate() { return s_TargetFrameRate; }

void PlayerLoop(Window& window) {
    TimeManager& time = GetTimeManager();
    InputManager& input = GetInputManager();

    if (time.GetFrameCount() > 0) PresentPreviousFrame(window);
    time.WaitForTargetFrameRate(s_TargetFrameRate > 0 ? std::min(s_TargetFrameRate, kHighestFrameRate)
                                                      : kHighestFrameRate);
    time.Update();

    input.ProcessInput(time.GetDeltaTime());
    while (time.StepFixedCycle()) {
    }

    input.EndFrame();
    GetTouchInput().EndFrame();
    GetFrameArena().Reset();
}
