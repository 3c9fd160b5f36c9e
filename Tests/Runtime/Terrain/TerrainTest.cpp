// Also runs under the thread sanitiser.
//
// The long form, 100,000 damaged copies: --gtest_filter=TerrainTest.Damaged* --gtest_repeat=200

#include "NuvakEngine/Application.h"
#include "NuvakEngine/Resources.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/Dynamics/Rigidbody.h"
#include "Runtime/Serialize/PPtrVisitTransfer.h"
#include "Runtime/Terrain/TerrainCollider.h"
#include "Runtime/Terrain/TerrainData.h"
#include "Runtime/Terrain/WindZone.h"
#include "Runtime/Utilities/Text.h"
#include "Tests/Damage.h"
#include "Tests/Pictures.h"
#include "Tests/Runtime/Dynamics/DynamicsFixture.h"
#include "Tests/TestScripts.h"
#include "Tools/TextNode.h"

using testing::ElementsAre;

namespace {

class TerrainUser : public Script {
public:
    static inline std::vector<int> heard;
    void OnTerrainChanged(int flags) { heard.push_back(flags); }
};

} // namespace

IMPLEMENT_SCRIPT(TerrainUser)

namespace {

constexpr Vector3f kOrigin = {-100, 5, 40};
constexpr int kCountX = 13, kCountZ = 5;
constexpr float kCellX = 20, kCellZ = 30;

/// Falls along x, with a rounded hump, and has a valley along its middle.
int SampleAt(int x, int z) { return 100 * (240 - 15 * x + (x == 4 ? 8 : 0) + 20 * std::abs(z - 2)); }
Vector3f PointAt(int x, int z) { return kOrigin + Vector3f{x * kCellX, SampleAt(x, z) / 400.0f, z * kCellZ}; }

/// As importers make them: what a terrain needs, it keeps.
std::string DescribeTexture(const char* name, int side, ColorRGBA32 (*colorAt)(int x, int y)) {
    std::string pixels;
    for (int i = 0; i < side * side; ++i)
        pixels.append(std::bit_cast<std::array<char, 4>>(colorAt(i % side, i / side)).data(), 4);
    return FormatString("--- # Textures/%s\nTexture2D: {m_Width: %d, m_Height: %d, m_CompleteImageSize: %zu, "
                        "m_TextureFormat: 4, m_IsReadable: false, m_ImageCount: 1, image data: \"",
                        name, side, side, pixels.size()) +
           EncodeBase64(pixels) + "\"}\n";
}

std::string DescribeTextures() {
    return DescribeTexture("Grass", 16,
                           [](int x, int y) {
                               return (x + y) % 8 < 4 ? ColorRGBA32{60, 160, 50} : ColorRGBA32{100, 200, 70};
                           }) +
           DescribeTexture("Bricks", 12,
                           [](int x, int y) { // not a power of two
                               return y % 6 == 0 || (x + y / 6 * 6) % 12 == 0 ? ColorRGBA32{230, 220, 200}
                                                                              : ColorRGBA32{180, 70, 40};
                           }) +
           DescribeTexture("Weights", 32, [](int x, int y) { // a round place of bricks
               const auto grass = static_cast<uint8_t>(std::clamp((std::hypot(x - 20, y - 12) - 6) * 64, 0.0, 255.0));
               return ColorRGBA32{grass, static_cast<uint8_t>(255 - grass), 0, 0};
           });
}

std::string DescribeHeights() {
    std::string heights;
    for (int i = 0; i < kCountX * kCountZ; ++i)
        heights += (i ? ", " : "") + std::to_string(SampleAt(i / kCountZ, i % kCountZ));
    return "  m_Heightmap: {m_Width: 13, m_Height: 5, m_Scale: {x: 20, y: 81.915, z: 30}, m_Heights: [" + heights +
           "]}\n";
}

constexpr const char* kContent = R"(
BuildSettings: {levels: [Levels/Empty, Levels/Hills]}
ResourceManager: {m_Container: {flat: Models/Flat, billboard: Shaders/Billboard}}
--- # Levels/Empty
objects: []
--- # Levels/Hills
objects:
  - Hills:
      components:
        - Transform: {m_LocalPosition: {x: -100, y: 5, z: 40}, m_LocalRotation: [0, 30, 0], m_LocalScale: {x: 2}}
        - TerrainCollider: {m_TerrainData: Models/Hills}
--- # Prefabs/Pine
Pine:
  components:
    - Tree
    - CapsuleCollider: {m_Radius: 2, m_Height: 40, m_Center: {y: 20}}
    - MeshFilter: {m_Mesh: Models/Pine}
    - MeshRenderer: {m_Materials: [Materials/Pine]}
--- # Models/Pine
Mesh:
  m_SubMeshes: [{indexCount: 3, triangleCount: 1, vertexCount: 3}]
  m_IndexBuffer: AAABAAIA
  m_Vertices: [{x: -1, z: -3}, {y: 4}, {x: 1, z: 3}]
  m_UV: [{}, {y: 1}, {x: 1}]
  m_LocalAABB: {m_Center: {y: 2}, m_Extent: {x: 1, y: 2, z: 3}}
--- # Materials/Pine
Material: {m_Shader: Shaders/Leaves, m_SavedProperties: {m_TexEnvs: {_MainTex: {m_Texture: Textures/Bricks}}}}
--- # Shaders/Leaves
Shader:
  m_Script: >
    Shader "Leaves" { Properties { _Cutoff ("", Float) = 0.25 _MainTex ("", 2D) = "white" {} }
    SubShader { Pass {} } Dependency "BillboardShader" = "Billboard" }
--- # Shaders/Billboard
Shader:
  m_Script: Shader "Billboard" { SubShader { Pass {} } }
--- # Models/Flat
TerrainData:
  m_SplatDatabase: {m_Splats: [texture: Textures/Grass], m_AlphamapResolution: 4, m_BaseMapResolution: 4}
  m_Heightmap: {m_Width: 2, m_Height: 2, m_Scale: {x: 300, y: 7, z: 300}, m_Heights: [32766, 32766, 32766, 32766]}
--- # Models/Hills
TerrainData:
  m_SplatDatabase:
    m_Splats: [{texture: Textures/Grass, tileSize: {x: 60, y: 30}}, {texture: Textures/Bricks, tileSize: {x: 45, y: 22.5}}]
    m_AlphaTextures: [Textures/Weights]
    m_AlphamapResolution: 32
    m_BaseMapResolution: 64
  m_DetailDatabase:
    m_DetailPrototypes: [prototypeTexture: Textures/Grass, {prototype: Prefabs/Pine, usePrototypeMesh: 1}, {}]
    m_PreloadTextureAtlasData: [Textures/Grass, Textures/Bricks, Textures/Grass]
    m_TreePrototypes: [prefab: Prefabs/Pine]
    m_TreeInstances: [{position: {x: 0.875, y: 0.2, z: 0.5}, widthScale: 3, heightScale: 2}]
)";

/// Reading a file turns its pointers into instance IDs, which are never odd. Damaged bytes in memory can be.
void MakeInstanceIDsEven(Object& object) {
    struct : GenerateIDFunctor {
        int GenerateInstanceID(int instanceID, uint32_t) override { return instanceID & ~1; }
    } makeEven;
    PPtrVisitTransfer visit(makeEven, true);
    object.VirtualTransfer(visit);
}

class TerrainTest : public DynamicsFixture {
protected:
    TerrainTest() {
        RegisterTestScripts<TerrainUser>();
        StartPlayer(kContent + DescribeHeights() + DescribeTextures());
        Application::LoadLevel(1);
        RunFrames(2);
        m_Hills = FindAllObjects<TerrainData>().at(0);
    }

    static std::optional<Vector3f> Hit(const Vector3f& from, const Vector3f& direction) {
        RaycastHit hit;
        if (!GetPhysicsManager().Raycast(from, Normalize(direction), kInfinity, hit, ~0u)) return std::nullopt;
        return from + Normalize(direction) * hit.distance;
    }
    static Rigidbody& AddBall(const Vector3f& position) {
        Transform& transform = AddObject("Ball", position);
        Add<SphereCollider>(transform).SetRadius(5);
        return Add<Rigidbody>(transform);
    }

    TerrainData* m_Hills;
};

} // namespace

TEST_F(TerrainTest, RaysFindTheHeightsOfItsData) {
    for (int x = 1; x < kCountX - 5; ++x)
        for (int z = 1; z < kCountZ - 1; ++z) {
            const Vector3f onDiagonal = Lerp(PointAt(x, z), PointAt(x + 1, z + 1), 0.3f);
            for (const Vector3f& point : {PointAt(x, z), onDiagonal})
                for (const Vector3f& direction : {Vector3f{0, -1, 0}, {-4, -1, 0}})
                    EXPECT_THAT(Hit(point - direction * 10, direction), testing::Optional(IsNear(point, 0.01f)));
        }
    const Vector3f far = PointAt(1, 1), across = {-1, -0.01f, 0};
    EXPECT_THAT(Hit(far - across * 1000, across), testing::Optional(IsNear(far, 0.05f)));
    EXPECT_FALSE(Hit(PointAt(3, kCountZ - 1) + Vector3f{0, 50, 1}, {0, -1, 0}));
}

TEST_F(TerrainTest, ABallRollsDownTheValleyUntilTheTreeStopsIt) {
    Rigidbody& ball = AddBall(PointAt(1, 2) + Vector3f{0, 5.2f, 0});
    Rigidbody& crate = AddCrate("Crate", PointAt(7, 3) + Vector3f{10, 16, 15});
    Step(20);
    for (int i = 0; i < 200; ++i) {
        Step(10);
        const float height =
            ball.GetPosition().y - Hit(ball.GetPosition() - Vector3f{0, 4.99f, 0}, {0, -1, 0}).value().y;
        if (ball.GetVelocity().x < 0) break; // it has just bounced off the tree
        ASSERT_NEAR(height, 5.15f, 0.25f) << "at " << ball.GetPosition().x;
    }
    EXPECT_NEAR(ball.GetPosition().x, kOrigin.x + 210 - 6 - 5, 0.5f);
    EXPECT_TRUE(crate.IsSleeping());
    const Vector3f slope = Normalize(Cross(PointAt(7, 4) - PointAt(7, 3), PointAt(8, 3) - PointAt(7, 3)));
    EXPECT_NEAR(Dot(crate.GetPosition() - PointAt(7, 3), slope), 10, 0.05f);
}

TEST_F(TerrainTest, NewDataReachesTheColliderAndTheUsers) {
    Transform& user = AddObject("User");
    Script::AddComponent<TerrainUser>(user);
    m_Hills->AddUser(*user.GetGameObject());
    TerrainUser::heard.clear();
    const Vector3f overTree = kOrigin + Vector3f{210, 500, 60};
    EXPECT_GT(Hit(overTree, {0, -1, 0}).value().y, 90);

    CopySerializedData(*Resources::Load<TerrainData>("flat"), *m_Hills);
    EXPECT_THAT(TakeReports(), testing::IsEmpty());
    EXPECT_NEAR(Hit(overTree, {0, -1, 0}).value().y, kOrigin.y + 7, 0.01f);
    EXPECT_EQ(m_Hills->GetSplatDatabase().GetBasemap()->GetWidth(), 4);
    EXPECT_GT(m_Hills->GetSplatDatabase().GetBasemap()->GetLevelData()[1], 150) << "A new alpha map shows the grass";

    const PPtr<Texture2D> basemap = m_Hills->GetSplatDatabase().GetBasemap();
    Object::DeleteObject(m_Hills);
    EXPECT_THAT(TerrainUser::heard, ElementsAre(kTerrainRebuilt, kTerrainWillBeDestroyed));
    EXPECT_FALSE(basemap.Get());
}

TEST_F(TerrainTest, TreesGoWithTheCollider) {
    const Vector3f overTree = kOrigin + Vector3f{210, 500, 60}, way = {700, -30, 20};
    const Vector3f top = Hit(overTree, {0, -1, 0}).value();
    Get<Transform>("Hills").SetPosition(kOrigin + way);
    EXPECT_THAT(Hit(overTree + way, {0, -1, 0}), testing::Optional(IsNear(top + way, 0.01f)));
    EXPECT_FALSE(Hit(overTree, {0, -1, 0}));
    Get<Transform>("Hills").SetPosition(kOrigin);

    DestroyObjectImmediate(&Get<TerrainCollider>("Hills"));
    EXPECT_THAT(GetPhysicsManager().OverlapSphere(kOrigin, 1000, ~0u), testing::IsEmpty());
}

TEST_F(TerrainTest, TheBaseMapBlendsItsSplats) {
    // From the left: grass, bricks, their weights, and the base map.
    constexpr int kSide = 128;
    Image sheet(4 * kSide, kSide, TextureFormat::RGBA32);
    std::vector<Texture2D*> textures;
    for (const std::string_view name : {"Grass", "Bricks", "Weights"})
        for (Texture2D* texture : FindAllObjects<Texture2D>())
            if (texture->GetName() == name) textures.push_back(texture);
    textures.push_back(m_Hills->GetSplatDatabase().GetBasemap());
    ASSERT_EQ(textures.size(), 4u);
    for (int i = 0; i < 4; ++i) textures[i]->ExtractImage(sheet.ClipImage(i * kSide, 0, kSide, kSide));
    for (int i = 0; i < sheet.width * sheet.height; ++i) sheet.pixels[4 * i + 3] = 255;
    ExpectPicture(sheet, "Tests/Runtime/Terrain/BaseMap.png");

    EXPECT_THAT(textures[3]->GetLevelData().first(4), ElementsAre(59, 159, 49, 0));

    const std::vector<uint8_t> weights = m_Hills->GetSplatDatabase().GetWeights(0);
    const ColorRGBA32 last = ColorRGBA32::FromColorRGBAf(textures[2]->GetPixels().back());
    EXPECT_EQ(weights.size(), 32u * 32 * 2);
    EXPECT_THAT(std::span(weights).last(2), ElementsAre(last.r, last.g));
}

TEST_F(TerrainTest, WithoutWeightsTheFirstSplatCoversAll) {
    Start("  - Meadow: {components: [TerrainCollider: {m_TerrainData: Models/Meadow}]}\n--- # Models/Meadow\n"
          "TerrainData:\n  m_SplatDatabase: {m_Splats: [texture: Textures/Grass, texture: Textures/Bricks]}\n" +
          DescribeHeights() + DescribeTextures());
    Texture2D& basemap = *FindAllObjects<TerrainData>().at(0)->GetSplatDatabase().GetBasemap();
    for (size_t i = 0; i < basemap.GetLevelData().size() / 2; i += 400)
        ASSERT_GT(basemap.GetLevelData()[i + 1], 150) << "grass has more green than bricks";
}

TEST_F(TerrainTest, DetailsShareAnAtlasHoweverOftenItIsMade) {
    for (int round = 0; round < 2; ++round, m_Hills->Awake(kAwakeCreated)) {
        const DetailDatabase& details = m_Hills->GetDetailDatabase();
        const Texture2D& atlas = *details.GetAtlas();
        const auto colorAt = [&](const Vector2f& uv) {
            return ColorRGBA32::FromColorRGBAf(
                atlas.GetPixels()[static_cast<int>((uv.y * atlas.GetHeight() + uv.x) * atlas.GetWidth())]);
        };
        const DetailMesh &grass = details.GetPrototypes()[0].mesh, &pine = details.GetPrototypes()[1].mesh;
        EXPECT_EQ(colorAt(grass.uvs.at(0)), (ColorRGBA32{60, 160, 50}));
        EXPECT_EQ(colorAt(pine.uvs.at(0)), (ColorRGBA32{230, 220, 200}));
        EXPECT_EQ((pine.uvs[2].x - pine.uvs[0].x) * atlas.GetWidth(), 12);
        EXPECT_THAT(pine.normals, ElementsAre(Vector3f::kUp, Vector3f::kUp, Vector3f::kUp));
        EXPECT_TRUE(details.GetPrototypes()[2].mesh.vertices.empty());
    }
}

TEST_F(TerrainTest, TreesAreMeasuredAndGetBillboardMaterials) {
    const Shader* billboard = Resources::Load<Shader>("billboard");
    m_Hills->Awake(kAwakeCreated);
    const TreeRecord& pine = m_Hills->GetTreeDatabase().GetRecords().at(0);
    EXPECT_EQ(pine.height, 4);
    EXPECT_FLOAT_EQ(pine.aspectRatio, 1.425f);
    EXPECT_EQ(pine.materials.at(0).inverseAlphaCutoff, 2);
    EXPECT_EQ(&pine.materials[0].billboard.Get()->GetShader(), billboard);
    EXPECT_NE(&pine.materials[0].plain.Get()->GetShader(), billboard);
}

TEST_F(TerrainTest, WindZonesAreListedInTheOrderInWhichTheyWereEnabled) {
    WindZone &first = Add<WindZone>(AddObject("First")), &second = Add<WindZone>(AddObject("Second"));
    first.SetEnabled(false);
    first.SetEnabled(true);
    EXPECT_EQ(WindZone::GetWindZones().size_slow(), 2u);
    EXPECT_EQ(&WindZone::GetWindZones().front(), &second);
}

TEST_F(TerrainTest, DamagedDataIsLoadedTouchedAndHitByRays) {
    const std::vector<std::byte> bytes = WriteObjectToBuffer(*m_Hills);
    Rigidbody &ball = AddBall({}), &crate = AddCrate("Crate", {});
    const SilentConsole silence;
    const NoHugeAllocations noHugeAllocations;
    for (int copy = 0; copy < 500; ++copy) {
        const std::string damaged = Damage({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
        ReadObjectFromBuffer(*m_Hills, std::as_bytes(std::span(damaged)));
        MakeInstanceIDsEven(*m_Hills);
        if (copy % 2) m_Hills->AwakeOnLoadingThread();
        m_Hills->Awake(copy % 2 ? kAwakeLoadedOnThread : kAwakeLoaded);
        ball.SetPosition(PointAt(2, 2));
        crate.SetPosition(PointAt(10, 2));
        for (Rigidbody* body : {&ball, &crate}) body->SetVelocity({});
        Step();
        Hit(kOrigin + Vector3f{0, 90, 0}, {3, -1, 1});
        TakeReports();
    }
}
