#include "Game/Levels/FacingCamera.h"

#include "Runtime/Camera/Camera.h"
#include "Runtime/Scripting/ImplementScript.h"

void FacingCamera::LateUpdate() {
    if (const Ref<Camera> camera = Camera::GetMain()) GetTransform().SetRotation(GetTransform(camera).GetRotation());
}

IMPLEMENT_SCRIPT(FacingCamera)
