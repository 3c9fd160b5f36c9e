#include "Game/Levels/DropShadow.h"

#include "Game/Layers.h"
#include "NuvakEngine/Physics.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr int kReceivers = 1 << Layers::kGround | 1 << Layers::kThings | 1 << Layers::kFittings;
constexpr float kLift = 0.6f;     ///< above the ground, which would cut through it between the columns
constexpr float kSteepest = 2.5f; ///< a greater slope between columns is an edge, where the shadow ends

/// From -1 for the first to 1 for the last.
float Spread(uint32_t index, uint32_t count) {
    return 2 * static_cast<float>(index) / static_cast<float>(count - 1) - 1;
}

} // namespace

void DropShadow::Start() {
    std::vector<uint32_t> triangles;
    for (uint32_t column = 0; column + 1 < kColumns; ++column)
        for (uint32_t row = 0; row + 1 < kRows; ++row) {
            const uint32_t left = column * kRows + row, right = left + kRows;
            triangles.insert(triangles.end(), {left, left + 1, right, right, left + 1, right + 1});
        }
    m_Mesh = GetComponent<MeshFilter>()->GetMesh();
    m_Mesh->SetVertices(std::array<Vector3, kColumns * kRows>());
    m_Mesh->SetIndices(triangles, 0, 0);
}

void DropShadow::LateUpdate() {
    GetTransform().SetRotation({});
    const Heights heights = FeelForGround();
    std::array<Vector3, kColumns * kRows> vertices;
    std::array<Color32, kColumns * kRows> colors;
    for (uint32_t column = 0, i = 0; column < kColumns; ++column) {
        const float strength = GetStrength(heights, column), y = heights[column].value_or(-FadeHeight) + kLift;
        for (uint32_t row = 0; row < kRows; ++row, ++i) {
            const Vector2 place = {Spread(column, kColumns), Spread(row, kRows)};
            vertices[i] = {place.x * Radii.x, y, place.y * Radii.y};
            colors[i] = Color32::FromColorRGBAf({0, 0, 0, strength * std::max(0.0f, 1 - Dot(place, place))});
        }
    }
    m_Mesh->SetVertices(vertices);
    m_Mesh->SetColors32(colors);
    m_Mesh->RecalculateBounds();
}

void DropShadow::OnDestroy() { Destroy(m_Mesh); }

/// Counted from this object. The rays begin above it, for the ground that rises beside it.
DropShadow::Heights DropShadow::FeelForGround() const {
    const Vector3 middle = GetTransform().GetPosition();
    Heights heights;
    for (uint32_t column = 0; column < kColumns; ++column) {
        const float x = Spread(column, kColumns) * Radii.x;
        const Vector3 origin = middle + Vector3{x, std::abs(x), 0};
        if (RaycastHit hit; Physics::Raycast(origin, -Vector3::kUp, hit, FadeHeight, kReceivers))
            heights[column] = hit.point.y - middle.y;
    }
    return heights;
}

float DropShadow::GetStrength(const Heights& heights, uint32_t column) const {
    if (column == 0 || column + 1 == kColumns || !heights[column]) return 0;
    const float largestStep = kSteepest * 2 * Radii.x / (kColumns - 1);
    for (const std::optional<float>& neighbour : {heights[column - 1], heights[column + 1]})
        if (!neighbour || std::abs(*neighbour - *heights[column]) > largestStep) return 0;
    return Opacity * ClampToUnitRange(1 + *heights[column] / FadeHeight);
}

IMPLEMENT_SCRIPT(DropShadow, RequiresComponent<MeshFilter>)
