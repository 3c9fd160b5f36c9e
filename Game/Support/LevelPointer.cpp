#include "Game/Support/LevelPointer.h"

#include "NuvakEngine/Rendering.h"

Vector3 LevelPointer::GetPosition() { return ToLevel(ToVector2(Input::GetMousePosition())); }

Vector3 LevelPointer::ToLevel(Vector2 screenPoint) {
    const Camera& camera = *Camera::GetMain();
    return ToVector3(ToVector2(camera.ScreenToWorldPoint({screenPoint.x, screenPoint.y, -camera.GetPosition().z})));
}

bool LevelPointer::IsSnapHeld() {
    return Input::GetKey(kKeyLeftCtrl) || Input::GetKey(kKeyRightCtrl) || Input::GetKey(kKeyLeftSuper) ||
           Input::GetKey(kKeyRightSuper);
}
