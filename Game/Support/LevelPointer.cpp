#include "Game/Support/LevelPointer.h"

#include "NuvakEngine/Rendering.h"

Vector3 LevelPointer::GetPosition() { return ToLevel(GetScreenPoint()); }

Vector2 LevelPointer::GetScreenPoint() {
    return Input::GetTouchCount() > 0 ? Input::GetTouch(0).position : ToVector2(Input::GetMousePosition());
}

bool LevelPointer::IsHeld() {
    if (Input::GetTouchCount() == 0) return false;
    const Touch touch = Input::GetTouch(0);
    return touch.fingerID == 0 && !IsEnd(touch.phase); // who comes alone is finger 0
}

Vector3 LevelPointer::ToLevel(Vector2 screenPoint) {
    const Camera& camera = *Camera::GetMain();
    return ToVector3(ToVector2(camera.ScreenToWorldPoint({screenPoint.x, screenPoint.y, -camera.GetPosition().z})));
}

bool LevelPointer::IsSnapHeld() {
    return Input::GetKey(kKeyLeftCtrl) || Input::GetKey(kKeyRightCtrl) || Input::GetKey(kKeyLeftSuper) ||
           Input::GetKey(kKeyRightSuper);
}
