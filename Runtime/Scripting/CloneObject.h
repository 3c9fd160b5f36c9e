// Copies of objects while the game runs, and their end.
#pragma once

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/Math/Quaternionf.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

/// Where a copied game object is put.
struct WorldPose {
    Vector3f position;
    Quaternionf rotation;
};

/// Copies an asset, or a game object with its components and descendants; for a component, its game object and all of
/// that. Pointers to something inside lead to its copy. Everything is awake when this returns, scripts last. The result
/// is the copy of `source` itself; null when a script destroyed it at once.
Object* CloneObjectImpl(Object& source, const WorldPose* pose = nullptr);

/// What scripts mean by destroying: the object's behaviours, and those below it, stop now, and the object itself goes
/// by the end of the frame. With a delay nothing happens before.
void ScriptDestroyObject(Object& object, float delay = 0);
/// Destroys an object by the end of the frame, or later, and leaves it alone until then.
void ScheduleDestroy(Object& object, float delay = 0);

} // namespace Nuvak
