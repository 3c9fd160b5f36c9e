// GameState::Selection, as things.
#pragma once

#include "Game/Objects/EditableObject.h"

namespace ThingSelection {

/// The one that the toolbar works on. Null without one.
Ref<EditableObject> GetFirst();
ScriptArray<Ref<EditableObject>> GetAll();
void RemoveAll();

} // namespace ThingSelection
