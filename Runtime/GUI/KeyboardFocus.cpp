#include "Runtime/GUI/KeyboardFocus.h"

#include "Runtime/GUI/ScrollViewState.h"

#include <algorithm>
#include <span>

namespace Nuvak {

void KeyboardFocus::SetControl(int controlID) {
    if (auto* const state = GUIUtility::QueryStateObject<GUIControlState>(m_Control)) state->OnLostFocus();
    m_Control = controlID;
    wantedName.clear(); // who asks last gets them
    if (auto* const state = GUIUtility::QueryStateObject<GUIControlState>(m_Control)) state->OnFocus();
}

void KeyboardFocus::TakeName(const NamedControlRecord& control) {
    (m_NamedControls[m_NextName] = control).pass = m_Pass;
    m_NextName.clear();
}

void KeyboardFocus::FollowIDs(const std::vector<int>& before, const std::vector<int>& now) {
    for (auto& [name, control] : m_NamedControls) {
        const auto found = std::ranges::find(before, control.controlID);
        if (control.pass == m_Pass && found != before.end()) control.controlID = now[found - before.begin()];
    }
}

const NamedControlRecord* KeyboardFocus::FindNamedControl(std::string_view name) const {
    const auto found = m_NamedControls.find(name);
    return found == m_NamedControls.end() ? nullptr : &found->second;
}

std::string_view KeyboardFocus::GetControlName() const {
    for (const auto& [name, control] : m_NamedControls)
        if (control.controlID == m_Control) return name;
    return {};
}

void KeyboardFocus::ForgetPlaces() {
    for (Visited& control : m_Visited) control.scrollAreaID = 0;
}

void KeyboardFocus::FollowTab(bool forward) {
    if (MoveWithin(0, m_Control, forward, true)) ScrollToControl();
}

bool KeyboardFocus::Move(int fromID, bool forward, bool mayLeaveScript) {
    const bool hasMoved = MoveWithin(m_FirstOfPass, fromID, forward, !mayLeaveScript);
    if (!hasMoved && mayLeaveScript) direction = forward ? 1 : -1;
    return hasMoved;
}

bool KeyboardFocus::MoveWithin(size_t first, int fromID, bool forward, bool wraps) {
    const std::span controls = std::span(m_Visited).subspan(first);
    const auto count = std::ssize(controls);
    const auto from = std::ranges::find(controls, fromID, &Visited::controlID) - controls.begin();
    const auto to = !forward ? from - 1 : from == count ? 0 : from + 1;
    if (count == 0 || (!wraps && (to < 0 || to == count))) return false;
    const Visited& next = controls[(to + count) % count];
    scriptID = next.scriptID;
    SetControl(next.controlID);
    return true;
}

bool KeyboardFocus::IsInThisPass() const {
    return std::ranges::count(std::span(m_Visited).subspan(m_FirstOfPass), m_Control, &Visited::controlID) > 0;
}

void KeyboardFocus::ScrollToControl() const {
    const auto control = std::ranges::find(m_Visited, m_Control, &Visited::controlID);
    if (control != m_Visited.end()) ScrollViewState::ShowInAll(control->scrollAreaID, control->position);
}

} // namespace Nuvak
