#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Takes an object and all below it out of the scene, or puts them back.
inline void SetAllActive(GameObject& object, bool isActive) {
    isActive ? object.Activate() : object.Deactivate(kDeactivateByCode);
    const Transform& transform = Script::GetTransform(object);
    for (int i = 0; i < transform.GetChildCount(); ++i) SetAllActive(*transform.GetChild(i)->GetGameObject(), isActive);
}
