#include "Runtime/Engine/Classes.h"

#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Graphics/Cubemap.h"
#include "Runtime/Graphics/LightmapSettings.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Graphics/RenderTexture.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Settings/BuildSettings.h"
#include "Runtime/Settings/PlayerSettings.h"
#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Shaders/ScriptMapper.h"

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
    RegisterClass<Texture2D>();
    RegisterClass<Cubemap>();
    RegisterClass<RenderTexture>();
    RegisterClass<LightmapSettings>();
    RegisterClass<BuildSettings>();
    RegisterClass<QualitySettings>();
    RegisterClass<ScriptMapper>();
    RegisterClass<Shader>();
}
