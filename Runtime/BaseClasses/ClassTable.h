// Every class of the engine with its ID, name, base class and whether it is abstract. This is the only place where an
// ID is written. Serialised files store these IDs. A new class also gets a line in Runtime/Engine/Classes.cpp.
#pragma once

#include <string_view>

namespace Nuvak {

struct ClassTableEntry {
    int id;
    std::string_view name;
    std::string_view base;
    bool isAbstract = false;
};

inline constexpr ClassTableEntry kClassTable[] = {
    {0, "Object", "", true},
    {1, "GameObject", "EditorExtension"},
    {2, "Component", "EditorExtension"},
    {3, "LevelGameManager", "GameManager", true},
    {4, "Transform", "Component"},
    {5, "TimeManager", "GlobalGameManager"},
    {6, "GlobalGameManager", "GameManager", true},
    {8, "Behaviour", "Component", true},
    {9, "GameManager", "Object", true},
    {11, "AudioManager", "GlobalGameManager"},
    {12, "ParticleAnimator", "Component"},
    {13, "InputManager", "GlobalGameManager"},
    {15, "EllipsoidParticleEmitter", "ParticleEmitter"},
    {17, "Pipeline", "Component"},
    {18, "EditorExtension", "Object"},
    {20, "Camera", "Behaviour"},
    {21, "Material", "NamedObject"},
    {23, "MeshRenderer", "Renderer"},
    {25, "Renderer", "Component", true},
    {26, "ParticleRenderer", "Renderer"},
    {27, "Texture", "NamedObject", true},
    {28, "Texture2D", "Texture"},
    {29, "Scene", "LevelGameManager"},
    {30, "RenderManager", "GlobalGameManager"},
    {33, "MeshFilter", "Component"},
    {43, "Mesh", "NamedObject"},
    {45, "Skybox", "Behaviour"},
    {47, "QualitySettings", "GlobalGameManager"},
    {48, "Shader", "TextAsset"},
    {49, "TextAsset", "NamedObject"},
    {52, "NotificationManager", "GlobalGameManager"},
    {54, "Rigidbody", "Component"},
    {55, "PhysicsManager", "GlobalGameManager"},
    {56, "Collider", "Component", true},
    {57, "Joint", "Component", true},
    {59, "HingeJoint", "Joint"},
    {64, "MeshCollider", "Collider"},
    {65, "BoxCollider", "Collider"},
    {71, "AnimationManager", "GlobalGameManager"},
    {74, "AnimationClip", "NamedObject"},
    {75, "ConstantForce", "Behaviour"},
    {76, "WorldParticleCollider", "Component"},
    {78, "TagManager", "GlobalGameManager"},
    {81, "AudioListener", "AudioBehaviour"},
    {82, "AudioSource", "AudioBehaviour"},
    {83, "AudioClip", "NamedObject"},
    {84, "RenderTexture", "Texture"},
    {87, "MeshParticleEmitter", "ParticleEmitter"},
    {88, "ParticleEmitter", "Component", true},
    {89, "Cubemap", "Texture2D"},
    {92, "GUILayer", "Behaviour"},
    {94, "ScriptMapper", "GlobalGameManager"},
    {96, "TrailRenderer", "Renderer"},
    {98, "DelayedCallManager", "GlobalGameManager"},
    {102, "TextMesh", "Component"},
    {104, "RenderSettings", "LevelGameManager"},
    {108, "Light", "Behaviour"},
    {109, "CGProgram", "TextAsset"},
    {111, "Animation", "Behaviour"},
    {114, "MonoBehaviour", "Behaviour"},
    {115, "MonoScript", "TextAsset"},
    {116, "MonoManager", "GlobalGameManager"},
    {117, "Texture3D", "Texture2D"},
    {119, "Projector", "Behaviour"},
    {120, "LineRenderer", "Renderer"},
    {121, "Flare", "NamedObject"},
    {122, "Halo", "Behaviour"},
    {123, "LensFlare", "Behaviour"},
    {124, "FlareLayer", "Behaviour"},
    {125, "HaloLayer", "Behaviour"},
    {127, "HaloManager", "LevelGameManager"},
    {128, "Font", "NamedObject"},
    {129, "PlayerSettings", "GlobalGameManager"},
    {130, "NamedObject", "EditorExtension", true},
    {131, "GUITexture", "GUIElement"},
    {132, "GUIText", "GUIElement"},
    {133, "GUIElement", "Behaviour", true},
    {134, "PhysicMaterial", "NamedObject"},
    {135, "SphereCollider", "Collider"},
    {136, "CapsuleCollider", "Collider"},
    {137, "SkinnedMeshRenderer", "Renderer"},
    {138, "FixedJoint", "Joint"},
    {140, "RaycastCollider", "Collider"},
    {141, "BuildSettings", "GlobalGameManager"},
    {142, "AssetBundle", "NamedObject"},
    {143, "CharacterController", "Collider"},
    {144, "CharacterJoint", "Joint"},
    {145, "SpringJoint", "Joint"},
    {146, "WheelCollider", "Collider"},
    {147, "ResourceManager", "GlobalGameManager"},
    {148, "NetworkView", "Behaviour"},
    {149, "NetworkManager", "GlobalGameManager"},
    {150, "PreloadData", "NamedObject"},
    {153, "ConfigurableJoint", "Joint"},
    {154, "TerrainCollider", "Collider"},
    {155, "MasterServerInterface", "GlobalGameManager"},
    {156, "TerrainData", "NamedObject"},
    {157, "LightmapSettings", "LevelGameManager"},
    {164, "AudioReverbFilter", "AudioFilter"},
    {165, "AudioHighPassFilter", "AudioFilter"},
    {166, "AudioChorusFilter", "AudioFilter"},
    {167, "AudioReverbZone", "Behaviour"},
    {168, "AudioEchoFilter", "AudioFilter"},
    {169, "AudioLowPassFilter", "AudioFilter"},
    {170, "AudioDistortionFilter", "AudioFilter"},
    {180, "AudioBehaviour", "Behaviour", true},
    {181, "AudioFilter", "Behaviour", true},
    {182, "WindZone", "Behaviour"},
    {184, "SubstanceArchive", "NamedObject"},
    {185, "ProceduralMaterial", "Material"},
    {186, "ProceduralTexture", "Texture"},
    {192, "OcclusionArea", "Component"},
    {193, "Tree", "Component"},
};

/// Every class ID is below this.
inline constexpr int kClassIDBound = 200;

/// The row of a class; a constant name that isn't in the table doesn't compile.
constexpr const ClassTableEntry& GetClassTableEntry(std::string_view name) {
    for (const ClassTableEntry& entry : kClassTable)
        if (entry.name == name) return entry;
    throw "The class table has no such class";
}
constexpr const ClassTableEntry& GetClassTableEntry(int classID) {
    for (const ClassTableEntry& entry : kClassTable)
        if (entry.id == classID) return entry;
    throw "The class table has no such class";
}

} // namespace Nuvak
