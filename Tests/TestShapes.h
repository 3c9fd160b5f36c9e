// Meshes, materials and things to look at, made in a running player.
#pragma once

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Meshes/MeshRenderer.h"

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// A grid of cells whose points `pointAt(u, v)` gives, each with `normalAt` of it.
inline Mesh* MakeGrid(uint32_t columns, uint32_t rows, auto pointAt, auto normalAt) {
    std::vector<Vector3f> vertices, normals;
    std::vector<Vector2f> uv;
    std::vector<uint32_t> triangles;
    for (uint32_t row = 0; row <= rows; ++row)
        for (uint32_t column = 0; column <= columns; ++column) {
            uv.push_back({static_cast<float>(column) / columns, static_cast<float>(row) / rows});
            vertices.push_back(pointAt(uv.back().x, uv.back().y));
            normals.push_back(normalAt(vertices.back()));
            const uint32_t first = row * (columns + 1) + column, above = first + columns + 1;
            if (row < rows && column < columns)
                triangles.insert(triangles.end(), {first, above, first + 1, first + 1, above, above + 1});
        }
    auto* mesh = Mesh::Create();
    mesh->SetVertices(vertices);
    mesh->SetNormals(normals);
    mesh->SetUv(uv);
    mesh->SetTriangles(triangles);
    return mesh;
}

/// From -1 to 1 in x and y, facing a camera that looks along z.
inline Mesh* MakeSquare(uint32_t columns = 1, uint32_t rows = 1) {
    const auto pointAt = [](float u, float v) { return Vector3f{u * 2 - 1, v * 2 - 1, 0}; };
    return MakeGrid(columns, rows, pointAt, [](const Vector3f&) { return -Vector3f::kForward; });
}

/// Of radius 1.
inline Mesh* MakeBall(uint32_t columns = 20, uint32_t rows = 10) {
    const auto pointAt = [](float u, float v) {
        const float around = u * 2 * kPi, up = (v - 0.5f) * kPi;
        return Vector3f{std::cos(around) * std::cos(up), std::sin(up), std::sin(around) * std::cos(up)};
    };
    return MakeGrid(columns, rows, pointAt, [](const Vector3f& point) { return point; });
}

// Subshaders that show "_Color".
inline constexpr std::string_view kFlat = "Pass { Color [_Color] }";
inline constexpr std::string_view kGlass =
    R"(Tags { "Queue" = "Transparent" } Blend SrcAlpha OneMinusSrcAlpha ZWrite Off Pass { Color [_Color] })";
inline constexpr std::string_view kLit = R"(
    Pass {
        Lighting On
        Material { Ambient [_Color] Diffuse [_Color] }
        SetTexture [_MainTex] { combine texture * primary Double }
    }
    Pass {
        Tags { "LightMode" = "VertexLM" }
        BindChannels { Bind "Vertex", Vertex Bind "TexCoord1", TexCoord0 }
        SetTexture [nuvak_Lightmap] { Matrix [nuvak_LightmapMatrix] constantColor [_Color] combine texture * constant }
    })";

inline Material* MakeMaterial(std::string_view subShader, const ColorRGBAf& color = ColorRGBAf::kWhite) {
    auto* shader = CreateObject<Shader>();
    shader->SetScript(R"(Shader "Test" { Properties { _Color ("", Color) = (1,1,1,1) _MainTex ("", 2D) = "white" {} })"
                      "\nSubShader {" +
                      std::string(subShader) + "}}");
    Material* material = Material::CreateMaterial(*shader);
    material->SetColor("_Color", color);
    return material;
}

inline MeshRenderer& AddThing(Mesh* mesh, Material* material, const Vector3f& position,
                              const Vector3f& scale = Vector3f::kOne) {
    GameObject& thing = CreateGameObjectWithComponents("Thing");
    thing.GetComponent<Transform>()->SetLocalTRS(position, Quaternionf::kIdentity, scale);
    AddComponent<MeshFilter>(thing)->SetMesh(mesh);
    MeshRenderer& renderer = *AddComponent<MeshRenderer>(thing);
    renderer.SetMaterial(material);
    return renderer;
}

} // namespace Tests
} // namespace Nuvak
