#include "Runtime/Engine/Classes.h"

#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/Transform.h"

// In the order of the rooms. The base classes of each come with it.
void RegisterIncludedClasses() {
    RegisterClasses<Nuvak::GameObject, Transform, NamedObject, TagManager, LevelGameManager>();
}
