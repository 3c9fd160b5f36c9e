// The player on a damaged Data folder that holds objects of every class: what it loads, it awakes, copies, simulates,
// draws and destroys.
//
// The long form, 100,000 copies: --gtest_filter=DamagedData.* --gtest_repeat=400

#include "NuvakEngine/Application.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/Dynamics/Collision.h"
#include "Runtime/Loading/GarbageCollectSharedAssets.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Scripting/CloneObject.h"
#include "Runtime/Scripting/Ref.h"
#include "Runtime/Scripting/ScriptArray.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Tests/Damage.h"
#include "Tests/EveryClass.h"
#include "Tests/PlayerFixture.h"
#include "Tests/TestScripts.h"

#include <gmock/gmock.h>

#include <fstream>

namespace {

class DamagedDataSpinner : public Script {
public:
    float Degrees = 5;
    ScriptArray<Ref<Transform>> Targets;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(Degrees, "Degrees");
        transfer.Transfer(Targets, "Targets");
    }
    void Update() { Targets[0]->Rotate({0, 0, Degrees}); }
    void OnCollisionStay(Collision&) {}
};

} // namespace

IMPLEMENT_SCRIPT(DamagedDataSpinner)

namespace {

/// Objects with default values have little to do. These are seen, lit, and touch each other.
constexpr std::string_view kStage = R"(
RenderSettings: {m_Fog: true, m_SkyboxMaterial: Materials/Mud}
LightmapSettings: {m_Lightmaps: [{m_Lightmap: Textures/Mud}]}
objects:
  - Camera: {tag: MainCamera, components: [Transform: {m_LocalPosition: {y: 2, z: -6}}, Camera]}
  - Watcher: # sees only the ground, and no script knows of it
      components:
        - Transform: {m_LocalPosition: {y: 2, z: -6}}
        - Camera: {m_ClearFlags: 2, m_CullingMask: {m_Bits: 16}}
  - Sun: {components: [Transform: {m_LocalRotation: [50, 0, 0]}, Light: {m_Type: 1}]}
  - Ground:
      layer: Water
      components:
        - Transform: {m_LocalScale: {x: 4, z: 4}}
        - MeshFilter: {m_Mesh: Models/Ground}
        - MeshRenderer: {m_Materials: [Materials/Mud], m_LightmapIndex: 0}
        - MeshCollider: {m_Mesh: Models/Ground, m_Material: Models/PhysicMaterial}
  - Cart:
      components:
        - Transform: {m_LocalPosition: {y: 0.49}}
        - Rigidbody: {m_Interpolate: 1}
        - BoxCollider
        - MeshFilter: {m_Mesh: Models/Ground}
        - MeshRenderer: {m_Materials: [Materials/Mud]}
        - HingeJoint: {m_ConnectedBody: Wheel, m_UseSpring: true, m_UseMotor: true, m_UseLimits: true}
        - ConfigurableJoint: {m_ConnectedBody: Wheel, m_XMotion: 0, m_YMotion: 1, m_YDrive: {mode: 1, positionSpring: 9}}
        - DamagedDataSpinner: {Targets: [Arm]}
      children:
        - Wheel: {components: [Transform: {m_LocalPosition: {x: 1}}, Rigidbody, SphereCollider]}
        - Arm: {components: [CapsuleCollider, MeshCollider: {m_Mesh: Models/Ground, m_Convex: true}]}
  - All: {prefab: Prefabs/Components}
--- # Materials/Mud
Material:
  m_Shader: Shaders/Lit
  m_SavedProperties: {m_TexEnvs: {_MainTex: {m_Texture: Textures/Mud}}, m_Colors: {_Color: [1, 1, 0, 1]}}
--- # Shaders/Lit
Shader:
  m_Script: >
    Shader "Lit" { Properties { _Color ("", Color) = (1, 1, 1, 1) _MainTex ("", 2D) = "white" {} }
    SubShader {
    Pass { Tags { "LightMode" = "Vertex" }
    Lighting On Material { Diffuse [_Color] } SetTexture [_MainTex] { combine texture * primary } }
    Pass { Tags { "LightMode" = "VertexLM" } SetTexture [nuvak_Lightmap] { combine texture } } } }
--- # Textures/Mud
Texture2D:
  m_Width: 2
  m_Height: 2
  m_CompleteImageSize: 20
  m_TextureFormat: 4
  m_MipMap: true
  m_ImageCount: 1
  image data: gICA/4CAgP+AgID/gICA/4CAgP8=
--- # Models/Ground
Mesh:
  m_SubMeshes: [{indexCount: 6, triangleCount: 2, vertexCount: 4}]
  m_IndexBuffer: AAABAAIAAAACAAMA
  m_Vertices: [{x: -1, z: -1}, {x: -1, z: 1}, {x: 1, y: 0.1, z: 1}, {x: 1, z: -1}]
  m_Normals: [{y: 1}, {y: 1}, {y: 1}, {y: 1}]
  m_UV: [{}, {y: 1}, {x: 1, y: 1}, {x: 1}]
  m_CollisionTriangles: [0, 1, 2, 0, 2, 3]
  m_LocalAABB: {m_Extent: {x: 1, y: 0.1, z: 1}}
)";

constexpr std::string_view kSettings = R"(
BuildSettings: {levels: [Levels/Empty, Levels/Stage]}
PlayerSettings: {defaultScreenWidth: 64, defaultScreenHeight: 64}
TimeManager: {m_TimeScale: 3}
)";

class DamagedData : public PlayerFixture {
protected:
    // The threads take turns, since the loads are waited for.
    DamagedData() {
        SetLogCallback([this](std::string_view message, std::string_view, LogType) { m_Reported.emplace(message); },
                       true);
    }
    ~DamagedData() override { SetLogCallback(nullptr); }

    static std::string DescribeContent() {
        RegisterTestScripts<DamagedDataSpinner>();
        return std::string(kSettings) + EveryClass::DescribeResources() +
               EveryClass(EveryClass::kDefaultValues).DescribeAssets() +
               "--- # Levels/Empty\nobjects: []\n--- # Levels/Stage" + std::string(kStage);
    }

    /// Runs `use` on each of so many damaged copies of a file.
    void ForDamagedCopies(const std::string& path, int count, const std::function<void()>& use) {
        std::string valid;
        ASSERT_TRUE(ReadWholeFileToString(valid, path));
        for (int copy = 0; copy < count && !HasFailure(); ++copy) {
            std::ofstream(path) << Damage(valid);
            use();
        }
        std::ofstream(path) << valid;
    }

    /// What no level uses comes on demand. Everything that is stored is copied, as scripts do with prefabs.
    static void LoadAndCopyAssets() {
        if (const auto file = SerializedFile::Open(MakeAbsolutePath("resources.assets")))
            for (const SerializedFile::Entry& entry : file->GetEntries())
                FindOrLoadObject(GetPersistentManager()->GetInstanceIDOfStoredObject("resources.assets", entry.pathID));
        ForEachLiving<Object>(FindStoredAssets(), [](Object& asset) {
            const auto* transform = DynamicCast<Transform>(&asset);
            if (transform && !transform->GetParent())
                CloneObjectImpl(asset);
            else if (DynamicCast<NamedObject>(&asset))
                Object::DeleteObject(CloneObjectImpl(asset));
        });
    }

    static std::vector<int> FindStoredAssets() {
        return FindInstanceIDs<EditorExtension>(
            [](const Object& object) { return object.IsPersistent() && object.GetHideFlags() != kHideAll; });
    }

    void PlayStage() {
        Application::LoadLevel(1);
        RunFrames();
        LoadAndCopyAssets();
        RunFrames(2);
    }

    void LeaveStage() {
        Application::LoadLevel(0);
        RunFrames();
        UnloadObjects(FindStoredAssets()); // the ResourceManager would keep them
    }

    std::set<std::string> m_Reported;

private:
    SilentConsole m_Silence;
};

} // namespace

TEST_F(DamagedData, LevelsAndAssetsLoadRunAndLeave) {
    StartPlayer(DescribeContent());
    PlayStage();
    EXPECT_THAT(m_Reported, testing::Not(testing::Contains(testing::ContainsRegex("corrupt|serializ|'Ground'"))));
    for (const int classID : CollectDerivedClassIDs(Object::kClassID, true))
        EXPECT_FALSE(Object::FindAllDerivedObjects(classID).empty()) << ClassIDToName(classID);
    FindGameObject("Watcher")->GetComponent<Camera>()->Render(); // over the explosions of the game's scripts
    EXPECT_NE(GetPixel(32, 48), GetPixel(32, 2)) << "The ground is drawn";
    LeaveStage();

    const NoHugeAllocations noHugeAllocations;
    for (const std::string file : {"level0", "sharedassets1.assets", "resources.assets"}) {
        ForDamagedCopies(MakeAbsolutePath(file), 80, [&] {
            PlayStage();
            LeaveStage();
        });
        EXPECT_THAT(m_Reported, testing::Contains(testing::HasSubstr(file + "' is corrupted")))
            << "The copies were read";
    }
}

TEST_F(DamagedData, ThePlayerStartsWithItsManagersOrSaysWhyNot) {
    const DataFolder data(DescribeContent());
    ForDamagedCopies(data / "mainData", 10, [&] {
        try {
            StartPlayer(data);
        } catch (const std::runtime_error&) {
            return;
        }
        PlayStage();
        StopPlayer();
    });
}
