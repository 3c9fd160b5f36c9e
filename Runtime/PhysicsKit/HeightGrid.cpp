#include "Runtime/PhysicsKit/HeightGrid.h"

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/MemoryStream.h"

namespace Nuvak {

HeightGrid::HeightGrid(MemoryStream& stream)
    : m_CountX(stream.Read<int>()), m_CountZ(stream.Read<int>()), m_Scale(ToBullet(stream.Read<Vector3f>())),
      m_Samples(stream.ReadArray<int16_t>()) {}

void HeightGrid::GetBounds(btVector3& min, btVector3& max) const {
    min = max = GetPoint({m_CountX - 1, m_CountZ - 1});
    min.setX(0);
    min.setZ(0);
    if (m_Samples.empty()) return;
    const auto [low, high] = std::ranges::minmax(m_Samples);
    min.setY(std::min(min.y(), low * m_Scale.y()));
    max.setY(std::max(max.y(), high * m_Scale.y()));
}

std::vector<btVector3> HeightGrid::GetOutline() const {
    constexpr int kSteps = 16;
    std::vector<btVector3> points;
    for (int x = 0; x <= kSteps; ++x)
        for (int z = 0; z <= kSteps; ++z)
            points.push_back(GetPoint({x * (m_CountX - 1) / kSteps, z * (m_CountZ - 1) / kSteps}));
    return points;
}

HeightGrid::Place HeightGrid::FindCell(const btVector3& point) const {
    const auto find = [](float place, int count) {
        return place > 0 ? static_cast<int>(std::min(place, static_cast<float>(count - 2))) : 0;
    };
    return {find(point.x() / m_Scale.x(), m_CountX), find(point.z() / m_Scale.z(), m_CountZ)};
}

bool HeightGrid::IsAbove(const btVector3& point) const {
    const Place cell = FindCell(point);
    const bool isInFirst = point.z() / m_Scale.z() - cell.z > point.x() / m_Scale.x() - cell.x;
    const auto [a, b, c] = GetCorners(2 * IndexOf(cell) + (isInFirst ? 0 : 1));
    return (b - a).cross(c - a).dot(point - a) > 0;
}

std::array<HeightGrid::Place, 3> HeightGrid::GetCornerPlaces(uint32_t triangle) const {
    const auto [x, z] = PlaceOf(triangle / 2);
    if (triangle % 2 == 0) return {{{x, z}, {x, z + 1}, {x + 1, z + 1}}};
    return {{{x, z}, {x + 1, z + 1}, {x + 1, z}}};
}

std::array<btVector3, 3> HeightGrid::GetCorners(uint32_t triangle) const {
    const auto [a, b, c] = GetCornerPlaces(triangle);
    return {GetPoint(a), GetPoint(b), GetPoint(c)};
}

MeshTriangle HeightGrid::GetTriangle(uint32_t index) const {
    const std::array<Place, 3> places = GetCornerPlaces(index);
    const bool isFirstOfCell = index % 2 == 0;
    MeshTriangle triangle;
    triangle.sourceIndex = index;
    triangle.corners = {GetPoint(places[0]), GetPoint(places[1]), GetPoint(places[2])};
    const auto& [a, b, c] = triangle.corners;
    triangle.normal = (b - a).cross(c - a).normalized();

    for (int i = 0; i < 3; ++i) {
        const Place start = places[i], end = places[(i + 1) % 3], third = places[(i + 2) % 3];
        // A corner belongs to the cell that starts there, or at the far borders to the one before.
        const bool isInOwningCell =
            places[0].x == std::min(start.x, m_CountX - 2) && places[0].z == std::min(start.z, m_CountZ - 2);
        triangle.cornerIndices[i] = IndexOf(start);
        triangle.cornerStandsOut[i] = isInOwningCell && (isFirstOfCell || i == 2);

        MeshEdge& edge = triangle.edges[i];
        const btVector3 along = (triangle.corners[(i + 1) % 3] - triangle.corners[i]).normalized();
        edge.inward = triangle.normal.cross(along);
        edge.neighborInward.setZero();
        const Place behind = {start.x + end.x - third.x, start.z + end.z - third.z};
        if (!Contains(behind)) {
            edge.standsOut = edge.isFirst = true;
            continue;
        }
        const btVector3 toBehind = GetPoint(behind) - triangle.corners[i];
        edge.neighborInward = (toBehind - along * along.dot(toBehind)).safeNormalize();
        edge.standsOut = edge.neighborInward.dot(triangle.normal) < -kFlatSine;
        edge.isFirst = isFirstOfCell; // each inner edge has such a triangle on one side only
    }
    return triangle;
}

} // namespace Nuvak
