// Between the records of a level and the things of a scene, for the ride and the editor alike. The scene's LevelBuilder
// has the prefabs, and its current landscape gives things their look.
#pragma once

#include "Game/Levels/LevelStore.h"
#include "Game/Objects/EditableObject.h"

namespace Things {

/// For a record that LevelStore has read, or that it has made of a thing. The thing has no father and isn't selected.
Ref<EditableObject> Place(const LevelObjectRecord& record);
/// A small one that hangs on the pointer, and is all that is selected.
Ref<EditableObject> PlaceNew(int kind, int serial, const Vector3& position);

/// Those that a level keeps, by their serials: a bridge is its near end.
ScriptArray<Ref<EditableObject>> FindAll();
/// Of the things and far ends whose triggers come so near to a point, the one whose middle is nearest. Null without
/// one.
Ref<EditableObject> FindNearest(const Vector3& point, float reach, const EditableObject* except = nullptr);
/// Chooses the props on which fixed things stand, and hides the others. Things that touch share theirs, so a plank has
/// one at each end and a loop hardly more.
void ArrangeProps();
/// At once.
void RemoveAll();

} // namespace Things
