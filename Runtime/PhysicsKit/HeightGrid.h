// The triangles of a height field. None is stored: each is made, with all that it knows of its neighbours, when
// something comes near it. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/MeshTriangle.h"

#include <algorithm>
#include <vector>

namespace Nuvak {

class MemoryStream;

class HeightGrid {
public:
    /// Reads what CookHeightField stored.
    explicit HeightGrid(MemoryStream& stream);

    const btVector3& GetScale() const { return m_Scale; }
    void GetBounds(btVector3& min, btVector3& max) const;
    /// A few hundred points that give its rough form.
    std::vector<btVector3> GetOutline() const;

    std::array<btVector3, 3> GetCorners(uint32_t triangle) const;
    MeshTriangle GetTriangle(uint32_t triangle) const;

    /// Beyond the borders, the last triangle goes on.
    bool IsAbove(const btVector3& point) const;

    /// Visits the numbers of the triangles whose cells reach into the box.
    template <class Visit> void ForEachTriangle(const btVector3& min, const btVector3& max, Visit visit) const {
        const Place first = FindCell(min), last = FindCell(max);
        for (int x = first.x; x <= last.x; ++x)
            for (int z = first.z; z <= last.z; ++z) {
                const auto [low, high] = std::minmax(
                    {GetHeight({x, z}), GetHeight({x, z + 1}), GetHeight({x + 1, z}), GetHeight({x + 1, z + 1})});
                if (low > max.y() || high < min.y()) continue;
                visit(2 * IndexOf({x, z}));
                visit(2 * IndexOf({x, z}) + 1);
            }
    }

    /// Whether all points that an edge joins to this one pass the test.
    template <class Test> bool AllNeighbors(uint32_t point, Test test) const {
        constexpr Place kSteps[] = {{1, 0}, {1, 1}, {0, 1}, {-1, 0}, {-1, -1}, {0, -1}};
        const Place place = PlaceOf(point);
        return std::ranges::all_of(kSteps, [&](Place step) {
            const Place neighbor = {place.x + step.x, place.z + step.z};
            return !Contains(neighbor) || test(GetPoint(neighbor));
        });
    }

private:
    /// Of a sample, and of the cell that starts there.
    struct Place {
        int x, z;
    };

    bool Contains(Place p) const { return p.x >= 0 && p.x < m_CountX && p.z >= 0 && p.z < m_CountZ; }
    uint32_t IndexOf(Place p) const { return static_cast<uint32_t>(p.x * m_CountZ + p.z); }
    Place PlaceOf(uint32_t index) const {
        return {static_cast<int>(index) / m_CountZ, static_cast<int>(index) % m_CountZ};
    }
    float GetHeight(Place p) const { return IndexOf(p) < m_Samples.size() ? m_Samples[IndexOf(p)] * m_Scale.y() : 0; }
    /// As a call, it would make what moves on a terrain a tenth slower.
    [[gnu::always_inline]] btVector3 GetPoint(Place p) const {
        return {p.x * m_Scale.x(), GetHeight(p), p.z * m_Scale.z()};
    }
    /// The nearest one for a point outside.
    Place FindCell(const btVector3& point) const;
    std::array<Place, 3> GetCornerPlaces(uint32_t triangle) const;

    // In the order in which they are stored.
    const int m_CountX, m_CountZ;
    const btVector3 m_Scale;
    const std::vector<int16_t> m_Samples;
};

} // namespace Nuvak
