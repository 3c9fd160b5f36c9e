#include "Runtime/Engine/Classes.h"

#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Settings/BuildSettings.h"
#include "Runtime/Settings/PlayerSettings.h"
#include "Runtime/Settings/TimeManager.h"

// In the order of the rooms. The base classes of each come with it.
void RegisterIncludedClasses() {
    RegisterClass<Nuvak::GameObject>();
    RegisterClass<Transform>();
    RegisterClass<TagManager>();
    RegisterClass<NamedObject>();
    RegisterClass<LevelGameManager>();
    RegisterClass<TimeManager>();
    RegisterClass<PlayerSettings>();
    RegisterClass<InputManager>();
    RegisterClass<BuildSettings>();
    RegisterClass<QualitySettings>();
}
