#include "Game/Editor/ThingSelection.h"

#include "Game/GameState.h"

Ref<EditableObject> ThingSelection::GetFirst() {
    if (GameState::Selection.empty()) return nullptr;
    return Script::GetComponent<EditableObject>(GameState::Selection[0]);
}

ScriptArray<Ref<EditableObject>> ThingSelection::GetAll() {
    ScriptArray<Ref<EditableObject>> things;
    for (const Ref<GameObject>& object : GameState::Selection)
        things.Push(Script::GetComponent<EditableObject>(object));
    return things;
}

void ThingSelection::RemoveAll() {
    for (const Ref<EditableObject>& thing : GetAll()) thing->Remove();
}
