#include "Game/Editor/EditorPointer.h"

#include "Game/GameState.h"
#include "Game/Menus/PauseMenu.h"
#include "Runtime/Utilities/PerPlayer.h"

constexpr float kClickReach = 30; ///< in pixels, between the two presses of a double click

bool EditorPointer::ReachesLevel(Vector2 screenPoint) {
    const float fromTop = static_cast<float>(Screen::GetHeight()) - screenPoint.y;
    return fromTop < GetToolbarTop() && !PauseMenu::GetPlace().Contains(screenPoint.x, fromTop) &&
           GameState::IsEditorAtWork();
}

/// The ThingPicker asks in every frame, so no press is missed.
std::optional<Vector2> EditorPointer::GetPress() {
    struct Press {
        Vector2 place;
        bool isForLevel = false;
    };
    static PerPlayer<Press> lastPress;
    if (Input::GetTouchCount() != 1 || Input::GetTouch(0).phase != kTouchBegan) return std::nullopt;
    const Touch touch = Input::GetTouch(0);
    const Vector2 place = touch.position - touch.deltaPosition; // it may have moved on within the frame
    const bool isRepeated = touch.tapCount > 1 && (place - (*lastPress).place).Length() < kClickReach;
    *lastPress = {place, ReachesLevel(place) && (!isRepeated || (*lastPress).isForLevel)};
    return (*lastPress).isForLevel ? std::optional(place) : std::nullopt;
}

bool EditorPointer::IsShiftHeld() { return Input::GetKey(kKeyLeftShift) || Input::GetKey(kKeyRightShift); }
