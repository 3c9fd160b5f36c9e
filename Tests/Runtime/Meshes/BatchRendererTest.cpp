#include "Runtime/Graphics/BuiltinTextures.h"
#include "Tests/Runtime/Camera/RenderFixture.h"

namespace {

/// A square as a strip of an odd length.
Mesh* MakeStrip() {
    Mesh* mesh = MakeSquare();
    mesh->SetTriangles(std::vector<uint32_t>{0, 2, 1, 3, 3}, 0, true);
    return mesh;
}

/// Four squares side by side, from -8 to 8, each a submesh.
Mesh* MakeCombinedMesh() {
    const auto pointAt = [](float u, float v) { return Vector3f{u * 16 - 8, v * 2 - 1, 10}; };
    Mesh* mesh = MakeGrid(4, 1, pointAt, [](const Vector3f&) { return -Vector3f::kForward; });
    const std::vector<uint32_t> triangles = mesh->GetTriangles();
    mesh->SetSubMeshCount(4);
    for (size_t i = 0; i < 4; ++i) mesh->SetTriangles(std::span(triangles).subspan(i * 6, 6), static_cast<int>(i));
    return mesh;
}

using BatchRendererTest = RenderFixture;

} // namespace

TEST_F(BatchRendererTest, SmallMeshesShareADrawAndLookTheSame) {
    const struct {
        const char* name;
        Mesh* (*makeMesh)();
        std::string subShader;
        int count, drawCalls;
    } cases[] = {
        {"lists", [] { return MakeBall(8, 6); }, std::string(kLit), 12, 1},
        {"strips", MakeStrip, std::string(kLit), 12, 1},
        {"300 vertices of three channels", [] { return MakeSquare(14, 19); }, std::string(kLit), 12, 1},
        {"301 vertices of three channels", [] { return MakeSquare(6, 42); }, std::string(kLit), 12, 12},
        {"more indices than one batch takes", [] { return MakeSquare(14, 19); }, std::string(kLit), 21, 2},
        {"two passes", [] { return MakeSquare(); }, std::string(kLit) + "Pass { Blend One One Color (0, 0, 1, 1) }", 3,
         6},
    };
    std::map<const char*, Image> unbatched;
    for (const bool batching : {false, true}) {
        StartLevel("\n  - Lamp: {components: [{Light: {m_Range: 60}}]}", kFlatCamera,
                   batching ? "enableDynamicBatching: true" : "enableDynamicBatching: false");
        for (const auto& [name, makeMesh, subShader, count, drawCalls] : cases) {
            SCOPED_TRACE(name);
            EnterLevel();
            Mesh* mesh = makeMesh();
            Material* material = MakeMaterial(subShader);
            for (int i = 0; i < count; ++i)
                AddThing(mesh, material, {i % 6 * 2.5f - 6, i / 6 * 2.5f - 4, 10}, Vector3f::kOne * (0.5f + 0.02f * i))
                    .GetComponent<Transform>()
                    ->SetEulerAngles({i * 2.0f, 20, i * 25.0f});
            material->SetMainTex(MakeBuiltinTexture(2, 2, TextureFormat::RGBA32, [](int x, int y) {
                return ColorRGBA32{uint8_t(x * 255), uint8_t(y * 255), 255, 255};
            }));
            RunFrames();
            if (!batching) {
                unbatched[name] = ReadPicture(kWidth, kHeight);
                continue;
            }
            EXPECT_EQ(GetGfxDevice().GetStats().drawCalls, drawCalls);
            EXPECT_LT(ShareOfDifferentPixels(ReadPicture(kWidth, kHeight), unbatched[name], 3), 0.001);
        }
    }
}

TEST_F(BatchRendererTest, ABatchEndsBeforeItsVerticesOutgrowTheIndices) {
    StartLevel();
    Mesh* sparse = MakeSquare(14, 19);
    sparse->SetTriangles(std::vector<uint32_t>{0, 285, 299});
    Material* material = MakeMaterial(kFlat, kRed);
    for (int i = 0; i < 250; ++i) AddThing(sparse, material, {-4, 0, 10});
    AddThing(sparse, material, {4, 0, 20});
    RunFrames();
    EXPECT_EQ(GetGfxDevice().GetStats().drawCalls, 2);
    EXPECT_THAT(GetPixelAt({3.5f, 0.5f, 20}), Shows(0xFF0000));
}

TEST_F(BatchRendererTest, PartsOfACombinedMeshShareADrawUnderOneRoot) {
    StartLevel(R"(
  - Root: {components: [{Transform: {m_LocalPosition: {x: 0, y: 4, z: 0}}}]}
  - A: {components: [MeshFilter, {MeshRenderer: {m_Materials: [null], m_SubsetIndices: [0]}}]}
  - B:
      components:
        - Transform: {m_LocalPosition: {x: 500, y: 0, z: 0}}
        - MeshFilter
        - MeshRenderer: {m_Materials: [null], m_SubsetIndices: [2]}
  - C:
      components:
        - MeshFilter
        - MeshRenderer: {m_Materials: [null], m_SubsetIndices: [99], m_StaticBatchRoot: /Root})");
    Mesh* combined = MakeCombinedMesh();
    Material* material = MakeMaterial(kFlat, kRed);
    for (const char* name : {"A", "B", "C"}) {
        Find<MeshFilter>(name).SetMesh(combined);
        Find<Renderer>(name).SetMaterial(material);
    }
    RunFrames();
    EXPECT_EQ(GetGfxDevice().GetStats().drawCalls, 2);
    for (const float x : {-6, -2, 2, 6}) {
        EXPECT_THAT(GetPixelAt({x, 0, 10}), Shows(x == -6 || x == 2 ? 0xFF0000 : 0)) << x;
        EXPECT_THAT(GetPixelAt({x, 4, 10}), Shows(x == 6 ? 0xFF0000 : 0)) << x;
    }
    EXPECT_EQ(Find<Renderer>("B").GetWorldAABB(), (AABB{{2, 0, 10}, {2, 1, 0}}));
}
