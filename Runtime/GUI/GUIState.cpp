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
    for (const GUIControlIDList::Entry& control : owner.controlIDs.GetEntries()) {
        if (hotControl == control.id) hotControl = 0;
        if (focus.GetControl() == control.id) focus.SetControl(0);
        controlStates.erase(control.id);
    }
}

} // namespace Nuvak
