#include "Game/Editor/ThingSelection.h"

#include "Game/GameState.h"

Ref<EditableObject> ThingSelection::GetFirst() {
    if (GameState::PlacedObjects.empty()) return nullptr;
    return Script::GetComponent<EditableObject>(GameState::PlacedObjects[0]);
}

ScriptArray<Ref<EditableObject>> ThingSelection::GetAll() {
    ScriptArray<Ref<EditableObject>> things;
    for (const Ref<GameObject>& object : GameState::PlacedObjects)
        things.Push(Script::GetComponent<EditableObject>(object));
    return things;
}

void ThingSelection::RemoveAll() {
    for (const Ref<EditableObject>& thing : GetAll()) thing->Remove();
}
