#include "Game/Levels/FacetPainter.h"

#include "Runtime/Meshes/Mesh.h"

#include <numeric>

Vector3 GetNormal(const Facet& facet) {
    return NormalizeSafe(Cross(facet[1].position - facet[0].position, facet[2].position - facet[0].position));
}

void FacetPainter::AddFacet(const Facet& facet, const Color& color) {
    if (std::ranges::all_of(facet, [&](const FacetCorner& each) { return each.position.y < m_Air.MistHeights.x; }))
        return;
    const Color shaded = Shade(color, GetNormal(facet));
    // One spot of the textures for the whole facet, which so stays of one colour.
    const Vector2 uv = (facet[0].uv + facet[1].uv + facet[2].uv) / 3;
    Chunk& chunk = GetChunk(facet[0].position);
    for (const FacetCorner& corner : facet) {
        chunk.vertices.push_back(corner.position);
        chunk.colors.push_back(Color32::FromColorRGBAf(Veil(shaded, corner)));
        chunk.uv.push_back(uv);
    }
}

void FacetPainter::AddModel(const Mesh& model, const Matrix4x4& matrix,
                            const std::function<FacetCorner(const Vector3&)>& makeCorner) {
    const std::vector<uint32_t> triangles = model.GetTriangles();
    const auto getCorner = [&](size_t i) {
        return makeCorner(TransformPoint3x4(matrix, model.GetVertices()[triangles[i]]));
    };
    for (size_t i = 0; i < triangles.size(); i += 3)
        AddFacet({getCorner(i), getCorner(i + 1), getCorner(i + 2)},
                 model.GetColors().empty() ? Color::kWhite : Color::FromRGBA32(model.GetColors()[triangles[i]]));
}

/// Keeps the opacity.
Color FacetPainter::Shade(const Color& color, const Vector3& normal) const {
    // The light reaches a little around the back, so that facets in the shade differ too.
    constexpr float kWrap = 0.25f;
    const float sun = std::max(0.0f, (Dot(normal, m_TowardsSun) + kWrap) / (1 + kWrap));
    Color light = Lerp(Color::kWhite, m_Air.Ambient + m_Air.Sunlight * sun, color.a);
    light.a = 1;
    return color * light;
}

/// What glows shines through.
Color FacetPainter::Veil(const Color& color, const FacetCorner& corner) const {
    const auto [bottom, top] = m_Air.MistHeights;
    const float depth = ClampToUnitRange((top - corner.position.y) / (top - bottom));
    const Color misty = Lerp(color, m_Air.Mist, depth * depth * m_Air.Mist.a * color.a);
    Color hazy = Lerp(misty, m_Air.Haze, corner.haze * Lerp(0.5f, 1, color.a));
    hazy.a = 1 - corner.haze;
    return hazy;
}

/// Chunks are slices of the track and what lies close behind it, and further out wedges of the circle around them.
FacetPainter::Chunk& FacetPainter::GetChunk(const Vector3& point) {
    constexpr float kSliceWidth = 640, kTrackDepth = 400, kNearReach = 3840, kWedgeAngle = kPi / 8;
    const bool isNear = std::abs(point.x) < kNearReach && point.z < kTrackDepth;
    const bool isFar = std::hypot(point.x, point.z) > 2 * kNearReach;
    const float place = isNear ? point.x / kSliceWidth : std::atan2(point.x, point.z) / kWedgeAngle;
    std::vector<Chunk>& chunks = m_Chunks[{isNear ? 0 : 1 + isFar, static_cast<int>(std::floor(place))}];
    if (chunks.empty() || chunks.back().vertices.size() + 3 > Mesh::kMaxVertexCount) chunks.emplace_back();
    return chunks.back();
}

std::vector<FacetPainter::Chunk> FacetPainter::TakeChunks() {
    std::vector<Chunk> all;
    for (auto& [place, chunks] : std::exchange(m_Chunks, {})) std::ranges::move(chunks, std::back_inserter(all));
    return all;
}

void FacetPainter::Chunk::FillMesh(Mesh& mesh) const {
    std::vector<uint32_t> triangles(vertices.size());
    std::iota(triangles.begin(), triangles.end(), 0);
    mesh.Clear();
    mesh.SetVertices(vertices);
    mesh.SetColors32(colors);
    mesh.SetUv(uv);
    mesh.SetIndices(triangles, 0, 0);
}
