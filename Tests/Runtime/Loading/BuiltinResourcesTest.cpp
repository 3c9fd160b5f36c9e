#include "Runtime/Loading/BuiltinResources.h"

#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Shaders/ScriptMapper.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <numbers>

namespace {

class BuiltinResources : public PlayerFixture {
protected:
    BuiltinResources() {
        StartPlayer(R"(
BuildSettings: {levels: [Levels/First]}
--- # Levels/First
objects: []
--- # Shaders/Own
Shader: {m_Script: 'Shader "Game/Own" { SubShader { Pass {} } }'}
)");
    }
};

} // namespace

TEST_F(BuiltinResources, AreFoundByClassAndNameWhileThePlayerRuns) {
    const auto* material = GetBuiltinResource<Material>("Default-Diffuse.mat");
    ASSERT_TRUE(material);
    EXPECT_EQ(&material->GetShader(), GetBuiltinResource<Shader>("Normal-Diffuse.shader"));
    EXPECT_EQ(material->GetHideFlags(), kHideAll);

    const ReportedMessages reported;
    EXPECT_FALSE(GetBuiltinResource<Mesh>("Default-Diffuse.mat"));
    Object::DeleteObject(GetBuiltinResource<Texture2D>("EscToExit_back.png")); // as if the file lacked it
    EXPECT_FALSE(GetBuiltinResource<Texture2D>("EscToExit_back.png"));
    EXPECT_TRUE(GetBuiltinResource<Texture2D>("EscToExit_text.png"));
    StopPlayer();
    EXPECT_FALSE(GetBuiltinResource<Mesh>("Cube.fbx"));
    EXPECT_THAT(reported.messages,
                testing::ElementsAre("The resource EscToExit_back.png could not be loaded from the resource file!"));
}

TEST_F(BuiltinResources, EveryShaderIsFoundByTheNameInItsText) {
    ScriptMapper& mapper = *GetManager<ScriptMapper>();
    for (const BuiltinResource& resource : ListBuiltinResources()) {
        if (resource.className != "Shader") continue;
        Shader* const shader = GetBuiltinResource<Shader>(resource.name);
        ASSERT_TRUE(shader) << resource.name;
        EXPECT_TRUE(shader->IsSupported()) << resource.name;
        EXPECT_EQ(mapper.FindShader(shader->GetName()), shader) << resource.name;
    }
    EXPECT_EQ(mapper.FindShader("Specular"), GetBuiltinResource<Shader>("Normal-Glossy.shader"));
    EXPECT_TRUE(mapper.FindShader("Game/Own"));
}

TEST_F(BuiltinResources, PrimitivesHaveTheirSizesAndFaceOutwards) {
    constexpr float kPi = std::numbers::pi_v<float>;
    const struct {
        const char* name;
        Vector3f extent;
        float volume;
    } cases[] = {
        {"Cube.fbx", {0.5f, 0.5f, 0.5f}, 1},
        {"New-Sphere.fbx", {0.5f, 0.5f, 0.5f}, kPi / 6},
        {"New-Cylinder.fbx", {0.5f, 1, 0.5f}, kPi / 2},
        {"New-Capsule.fbx", {0.5f, 1, 0.5f}, kPi / 6 + kPi / 4},
        {"New-Plane.fbx", {5, 0, 5}, 0},
        // These are coarser.
        {"Sphere.fbx", {0.5f, 0.5f, 0.5f}, kPi / 6},
        {"Cylinder.fbx", {0.5f, 1, 0.5f}, kPi / 2},
        {"Capsule.fbx", {0.5f, 1, 0.5f}, kPi / 6 + kPi / 4},
        {"Plane.fbx", {5, 0, 5}, 0},
    };
    for (const auto& [name, extent, expectedVolume] : cases) {
        const Mesh* const mesh = GetBuiltinResource<Mesh>(name);
        ASSERT_TRUE(mesh) << name;
        EXPECT_EQ(mesh->GetBounds().extent, extent) << name;
        const std::vector<Vector3f>& vertices = mesh->GetVertices();
        const std::vector<uint32_t> triangles = mesh->GetTriangles();
        float volume = 0;
        for (size_t i = 0; i < triangles.size(); i += 3) {
            const Vector3f a = vertices[triangles[i]], b = vertices[triangles[i + 1]], c = vertices[triangles[i + 2]];
            volume += Dot(a, Cross(b, c)) / 6;
            EXPECT_GT(Dot(Normalize(Cross(b - a, c - a)), mesh->GetNormals()[triangles[i]]), 0.9f) << name;
        }
        EXPECT_NEAR(volume, expectedVolume,
                    expectedVolume * (std::string_view(name).starts_with("New") ? 0.03f : 0.12f))
            << name;
        EXPECT_EQ(mesh->GetUv().size(), vertices.size()) << name;
    }
}
