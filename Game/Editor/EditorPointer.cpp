#include "Game/Editor/EditorPointer.h"

#include "Game/GameState.h"
#include "Game/Menus/PauseMenu.h"

bool EditorPointer::ReachesLevel(Vector2 screenPoint) {
    const float fromTop = static_cast<float>(Screen::GetHeight()) - screenPoint.y;
    return fromTop < GetToolbarTop() && !PauseMenu::GetPlace().Contains(screenPoint.x, fromTop) &&
           GameState::IsEditorAtWork();
}

std::optional<Vector2> EditorPointer::GetPress() {
    if (Input::GetTouchCount() != 1) return std::nullopt;
    const Touch touch = Input::GetTouch(0);
    const Vector2 place = touch.position - touch.deltaPosition; // it may have moved on within the frame
    return touch.phase == kTouchBegan && ReachesLevel(place) ? std::optional(place) : std::nullopt;
}

bool EditorPointer::IsHeld() { return Input::GetMouseButton(0); }

bool EditorPointer::IsShiftHeld() { return Input::GetKey(kKeyLeftShift) || Input::GetKey(kKeyRightShift); }
