#include "Runtime/Engine/Classes.h"

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Graphics/Cubemap.h"
#include "Runtime/Graphics/LightmapSettings.h"
#include "Runtime/Graphics/RenderTexture.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Settings/BuildSettings.h"
#include "Runtime/Settings/PlayerSettings.h"
#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Scripting/DelayedCallManager.h"
#include "Runtime/Scripting/MonoBehaviour.h"
#include "Runtime/Scripting/MonoManager.h"
#include "Runtime/Settings/BuildSettings.h"
#include "Runtime/Shaders/ScriptMapper.h"
#include "Runtime/Settings/TimeManager.h"

// In the order of the rooms. The base classes of each come with it.
void RegisterIncludedClasses() {
    RegisterClass<Nuvak::GameObject>();
    RegisterClass<Transform>();
    RegisterClass<TagManager>();
    RegisterClass<Behaviour>();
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
    RegisterClass<Mesh>();
    RegisterClass<ScriptMapper>();
    RegisterClass<Shader>();
    RegisterClass<MonoBehaviour>();
    RegisterClass<MonoManager>();
    RegisterClass<DelayedCallManager>();
}
