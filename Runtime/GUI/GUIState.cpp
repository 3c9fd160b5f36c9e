#include "Runtime/GUI/GUIState.h"

#include "Runtime/Settings/TimeManager.h"

namespace Nuvak {

static constexpr double kFirstRepeatSeconds = 0.25;
static constexpr double kRepeatSeconds = 0.03;

void RepeatTimer::Start() { m_NextTime = GetTimeManager().GetRealtimeSinceStartup() + kFirstRepeatSeconds; }

bool RepeatTimer::TakeStep() {
    const double now = GetTimeManager().GetRealtimeSinceStartup();
    if (now < m_NextTime) return false;
    m_NextTime = now + kRepeatSeconds;
    return true;
}

void GUIState::ForgetControls(const GUIOwner& owner) {
    owner.controlIDs.ForEach([this](int controlID) {
        if (hotControl == controlID) hotControl = 0;
        if (focus.GetControl() == controlID) focus.SetControl(0);
        controlStates.erase(controlID);
    });
}

} // namespace Nuvak
