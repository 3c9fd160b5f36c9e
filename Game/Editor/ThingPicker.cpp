#include "Game/Editor/ThingPicker.h"

#include "Game/Editor/EditorCamera.h"
#include "Game/Editor/EditorPointer.h"
#include "Game/Editor/ThingSelection.h"
#include "Game/GameState.h"
#include "Game/Objects/Things.h"
#include "Game/Support/LevelPointer.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

// In pixels: from afar a thing is only ten of them wide, and no click is quite still.
constexpr float kPickingReach = 10, kClickSlack = 3;
constexpr float kHoldDelay = 1; ///< game seconds from a press until the thing follows

} // namespace

void ThingPicker::Update() {
    const bool isAtWork = GameState::IsEditorAtWork();
    if (std::exchange(m_WasAtWork, isAtWork) && isAtWork) ReadKeys(); // else the key has just closed a window
    if (const std::optional<Vector2> press = EditorPointer::GetPress()) Press(*press);
    m_WasJoined |= Input::GetTouchCount() > 1;
    const bool isOver = !LevelPointer::IsHeld() || !GameState::IsEditorAtWork();
    if (m_Grip != Grip::None && Input::GetTouchCount() == 1) Drag(isOver);
    if (m_Grip != Grip::None && isOver) Release();
    EditorCamera::TouchTaken = m_Grip == Grip::Thing || m_Grip == Grip::Group || GameState::NewThingHeld;
}

void ThingPicker::ReadKeys() const {
    if (LevelPointer::IsHeld()) return; // a drag ends by its release
    if (Input::GetKeyDown(kKeyEscape)) GameState::Selection.clear();
    if (!Input::GetKeyDown(kKeyDelete) && !Input::GetKeyDown(kKeyBackspace)) return;
    ThingSelection::RemoveAll();
    Level->NoteChange();
}

void ThingPicker::Press(Vector2 screenPoint) {
    const bool isDoubleClick = Input::GetTouch(0).tapCount == 2 && IsClick();
    m_PressPoint = screenPoint;
    m_PressTime = Time::GetTime();
    m_HasMoved = m_WasJoined = false;

    const Vector3 point = LevelPointer::ToLevel(screenPoint);
    const float reach = Distance(point, LevelPointer::ToLevel(screenPoint + Vector2{kPickingReach, 0}));
    m_Thing = Things::FindNearest(point, reach);
    if (GroupBox->Contains(point) && !EditorPointer::IsShiftHeld() && (!m_Thing || m_Thing->Selected)) {
        m_Grip = Grip::Group;
        return GroupBox->UpdatePointer(point);
    }
    m_Grip = m_Thing ? Grip::Thing : Grip::Background;
    if (m_Thing) m_Thing->HandleMouse(point, EditorPointer::IsShiftHeld());
    if (m_Grip == Grip::Background && isDoubleClick) GameState::TestStartChosen = !GameState::TestStartChosen;
}

/// Where the finger is lifted counts however quick it was.
void ThingPicker::Drag(bool isLastStep) {
    m_HasMoved |= (ToVector2(Input::GetMousePosition()) - m_PressPoint).Length() > kClickSlack;
    const bool isArmed = isLastStep || Time::GetTime() - m_PressTime > kHoldDelay;
    if (!m_HasMoved || !isArmed || m_Grip == Grip::Background) return;
    if (m_Grip == Grip::Group) GroupBox->DragHandles();
    if (m_Grip == Grip::Thing && m_Thing) m_Thing->Drag();
    Level->NoteChange();
}

void ThingPicker::Release() {
    const Grip grip = std::exchange(m_Grip, Grip::None);
    if (grip == Grip::Background) {
        if (IsClick() && !EditorPointer::IsShiftHeld()) GameState::Selection.clear();
        return;
    }
    if (!m_HasMoved) {
        if (grip == Grip::Thing || m_WasJoined) return; // the press has done it all, or it was no click
        if (m_Thing) return m_Thing->HandleMouse(LevelPointer::GetPosition(), false);
        return GameState::Selection.clear();
    }
    if (grip == Grip::Group && m_Thing) GroupBox->EndPointer(); // its box is on the toolbar long before its things
    if (grip == Grip::Thing && m_Thing) m_Thing->CommitDrag();
    Level->NoteChange();
}

IMPLEMENT_SCRIPT(ThingPicker)
