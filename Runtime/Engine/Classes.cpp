#include "Runtime/Engine/Classes.h"

#include "Runtime/Animation/Animation.h"
#include "Runtime/Animation/AnimationManager.h"
#include "Runtime/Audio/AudioFilters.h"
#include "Runtime/Audio/AudioListener.h"
#include "Runtime/Audio/AudioManager.h"
#include "Runtime/Audio/AudioReverbZone.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/BaseClasses/NotificationManager.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/Camera/Halo.h"
#include "Runtime/Camera/LensFlare.h"
#include "Runtime/Camera/Light.h"
#include "Runtime/Camera/Projector.h"
#include "Runtime/Camera/RenderManager.h"
#include "Runtime/Camera/RenderSettings.h"
#include "Runtime/Camera/Skybox.h"
#include "Runtime/Dynamics/CharacterController.h"
#include "Runtime/Dynamics/CharacterJoint.h"
#include "Runtime/Dynamics/ConfigurableJoint.h"
#include "Runtime/Dynamics/ConstantForce.h"
#include "Runtime/Dynamics/FixedJoint.h"
#include "Runtime/Dynamics/HingeJoint.h"
#include "Runtime/Dynamics/MeshCollider.h"
#include "Runtime/Dynamics/PhysicMaterial.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Runtime/Dynamics/RaycastCollider.h"
#include "Runtime/Dynamics/SpringJoint.h"
#include "Runtime/Dynamics/WheelCollider.h"
#include "Runtime/GUI/GUILayer.h"
#include "Runtime/GUI/GUISkin.h"
#include "Runtime/GUI/GUIText.h"
#include "Runtime/GUI/GUITexture.h"
#include "Runtime/Graphics/Cubemap.h"
#include "Runtime/Graphics/LightmapSettings.h"
#include "Runtime/Graphics/QualitySettings.h"
#include "Runtime/Graphics/RenderTexture.h"
#include "Runtime/Graphics/Texture3D.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Loading/PreloadData.h"
#include "Runtime/Loading/ResourceManager.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Meshes/MeshRenderer.h"
#include "Runtime/Meshes/OcclusionArea.h"
#include "Runtime/Meshes/Scene.h"
#include "Runtime/Meshes/SkinnedMeshRenderer.h"
#include "Runtime/Network/MasterServerInterface.h"
#include "Runtime/Network/NetworkManager.h"
#include "Runtime/Particles/EllipsoidParticleEmitter.h"
#include "Runtime/Particles/LineRenderer.h"
#include "Runtime/Particles/MeshParticleEmitter.h"
#include "Runtime/Particles/ParticleAnimator.h"
#include "Runtime/Particles/ParticleRenderer.h"
#include "Runtime/Particles/TrailRenderer.h"
#include "Runtime/Particles/WorldParticleCollider.h"
#include "Runtime/Scripting/DelayedCallManager.h"
#include "Runtime/Scripting/MonoBehaviour.h"
#include "Runtime/Scripting/MonoManager.h"
#include "Runtime/Scripting/MonoScript.h"
#include "Runtime/Scripting/ScriptClass.h"
#include "Runtime/Settings/BuildSettings.h"
#include "Runtime/Settings/PlayerSettings.h"
#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Shaders/ProceduralMaterial.h"
#include "Runtime/Shaders/ScriptMapper.h"
#include "Runtime/Terrain/TerrainCollider.h"
#include "Runtime/Terrain/TerrainData.h"
#include "Runtime/Terrain/Tree.h"
#include "Runtime/Terrain/WindZone.h"
#include "Runtime/Text/Font.h"
#include "Runtime/Text/TextMesh.h"
#include "Runtime/Web/AssetBundle.h"

namespace Nuvak {

// In the order of the rooms. The base classes of each come with it.
void RegisterIncludedClasses() {
    RegisterClass<GameObject>();
    RegisterClass<Transform>();
    RegisterClass<TagManager>();
    RegisterClass<NotificationManager>();
    RegisterClass<Behaviour>();
    RegisterClass<NamedObject>();
    RegisterClass<LevelGameManager>();
    RegisterClass<TimeManager>();
    RegisterClass<PlayerSettings>();
    RegisterClass<BuildSettings>();
    RegisterClass<InputManager>();
    RegisterClass<PreloadData>();
    RegisterClass<ResourceManager>();
    RegisterClass<Texture2D>();
    RegisterClass<Texture3D>();
    RegisterClass<Cubemap>();
    RegisterClass<RenderTexture>();
    RegisterClass<LightmapSettings>();
    RegisterClass<QualitySettings>();
    RegisterClass<ScriptMapper>();
    RegisterClass<Shader>();
    RegisterClass<Material>();
    RegisterClass<SubstanceArchive>();
    RegisterClass<ProceduralMaterial>();
    RegisterClass<ProceduralTexture>();
    RegisterClass<MonoBehaviour>();
    RegisterClass<MonoScript>();
    RegisterClass<MonoManager>();
    RegisterClass<DelayedCallManager>();
    RegisterClass<AssetBundle>();
    RegisterClass<Mesh>();
    RegisterClass<MeshFilter>();
    RegisterClass<MeshRenderer>();
    RegisterClass<SkinnedMeshRenderer>();
    RegisterClass<Scene>();
    RegisterClass<OcclusionArea>();
    RegisterClass<RenderManager>();
    RegisterClass<RenderSettings>();
    RegisterClass<Camera>();
    RegisterClass<Light>();
    RegisterClass<Skybox>();
    RegisterClass<Projector>();
    RegisterClass<HaloManager>();
    RegisterClass<Halo>();
    RegisterClass<HaloLayer>();
    RegisterClass<Flare>();
    RegisterClass<LensFlare>();
    RegisterClass<FlareLayer>();
    RegisterClass<Font>();
    RegisterClass<TextMesh>();
    RegisterClass<PhysicsManager>();
    RegisterClass<PhysicMaterial>();
    RegisterClass<Rigidbody>();
    RegisterClass<ConstantForce>();
    RegisterClass<BoxCollider>();
    RegisterClass<SphereCollider>();
    RegisterClass<CapsuleCollider>();
    RegisterClass<MeshCollider>();
    RegisterClass<WheelCollider>();
    RegisterClass<RaycastCollider>();
    RegisterClass<CharacterController>();
    RegisterClass<HingeJoint>();
    RegisterClass<FixedJoint>();
    RegisterClass<SpringJoint>();
    RegisterClass<CharacterJoint>();
    RegisterClass<ConfigurableJoint>();
    RegisterClass<EllipsoidParticleEmitter>();
    RegisterClass<MeshParticleEmitter>();
    RegisterClass<ParticleAnimator>();
    RegisterClass<WorldParticleCollider>();
    RegisterClass<ParticleRenderer>();
    RegisterClass<LineRenderer>();
    RegisterClass<TrailRenderer>();
    RegisterClass<AudioManager>();
    RegisterClass<AudioClip>();
    RegisterClass<AudioSource>();
    RegisterClass<AudioListener>();
    RegisterClass<AudioLowPassFilter>();
    RegisterClass<AudioHighPassFilter>();
    RegisterClass<AudioDistortionFilter>();
    RegisterClass<AudioEchoFilter>();
    RegisterClass<AudioChorusFilter>();
    RegisterClass<AudioReverbFilter>();
    RegisterClass<AudioReverbZone>();
    RegisterClass<AnimationManager>();
    RegisterClass<AnimationClip>();
    RegisterClass<Animation>();
    RegisterClass<GUILayer>();
    RegisterClass<GUIText>();
    RegisterClass<GUITexture>();
    RegisterScriptClass(GetScriptClass<GUISkin>());
    RegisterClass<NetworkManager>();
    RegisterClass<MasterServerInterface>();
    RegisterClass<NetworkView>();
    RegisterClass<TerrainData>();
    RegisterClass<TerrainCollider>();
    RegisterClass<Tree>();
    RegisterClass<WindZone>();
}

} // namespace Nuvak
