#include "Game/Levels/LandSheet.h"

#include "Game/Levels/FacetPainter.h"
#include "Game/Levels/GroundGrid.h"

namespace {

constexpr float kSteepestSoil = 0.7f; ///< the least y of a normal where something still stands
constexpr float kLevelReach = 0.35f;  ///< the share of a sheet's reach that doesn't sink
constexpr float kSinkDepth = 4000;
constexpr int kMostCorners = 1000; ///< of a row, whatever the outline's width

float Draw(RandomGenerator& random, Vector2 bounds) { return random.Range(bounds.x, bounds.y); }

/// From anywhere between the start and the finish.
bool IsTooSmallToSee(float halfHeight, float x) {
    constexpr float kFurthestCamera = 2400, kSightPerHeight = 110;
    return std::abs(x) - kFurthestCamera > kSightPerHeight * halfHeight;
}

/// Nothing grows through the billboard of the start piece, or in front of it.
bool IsInClearing(const Vector3& place, float start) {
    constexpr float kBillboard = -225, kHalfWidth = 100, kNearest = 0, kFurthest = 130;
    return std::abs(place.x - start - kBillboard) < kHalfWidth && place.z > kNearest && place.z < kFurthest;
}

/// One line of hills, drawn by lot.
class Hills {
public:
    Hills(const HillLine& line, float length, RandomGenerator& random) : m_Line(line) {
        const float stretch = std::max(1.0f, length / (line.Apart.x * kMostCorners));
        for (float way = 0; m_Points.size() < 2 || m_Points.back().x < 1; way += Draw(random, line.Apart) * stretch)
            m_Points.push_back({way / length, Draw(random, m_Points.size() % 2 ? line.Crests : line.Dips)});
    }

    /// `along` runs from 0 to 1.
    float GetHeight(float along) const {
        const auto right = std::ranges::upper_bound(m_Points.begin() + 1, m_Points.end() - 1, along, {}, &Vector2::x);
        const Vector2 left = right[-1];
        const float t = ClampToUnitRange(((along - left.x) / (right->x - left.x) - 0.5f) / (1 - m_Line.Level) + 0.5f);
        return Lerp(left.y, right->y, Lerp(t, t * t * (3 - 2 * t), m_Line.Roundness));
    }

private:
    const HillLine& m_Line;
    std::vector<Vector2> m_Points;
};

/// A row as it came out.
struct Line {
    const LandBelt* belt;
    const LandRow* row;
    float length;
    std::vector<FacetCorner> corners;
};

class SheetMaker {
public:
    SheetMaker(const LandSheet& sheet, const GroundGrid& grid, RandomGenerator& random, FacetPainter& painter)
        : m_Sheet(sheet), m_Grid(grid), m_Random(random), m_Painter(painter),
          m_Left(sheet.Reach > 0 ? -sheet.Reach : grid.GetX(0)),
          m_Right(sheet.Reach > 0 ? sheet.Reach : grid.GetX(grid.GetColumnCount() - 1)) {}

    void Make() {
        std::optional<Line> near;
        for (const LandBelt& belt : m_Sheet.Belts) {
            const float length = m_Sheet.IsRing ? 2 * kPi * belt.Rows[belt.Rows.GetLength() / 2].Z : m_Right - m_Left;
            const Hills hills(belt.Hills, length, m_Random);
            for (const LandRow& row : belt.Rows) {
                Line far = MakeLine(belt, row, hills, length);
                if (near) PaintStrip(*near, far);
                near = std::move(far);
            }
        }
    }

private:
    Line MakeLine(const LandBelt& belt, const LandRow& row, const Hills& hills, float length) {
        const int steps = belt.Step > 0 ? std::clamp(Mathf::FloorToInteger(length / belt.Step), 1, kMostCorners)
                                        : m_Grid.GetColumnCount() - 1;
        Line line = {&belt, &row, length, {}};
        for (int i = 0; i <= steps; ++i) {
            const Vector3 stray = Scale(row.Rough, {Stray(), Stray(), Stray()});
            const float along = static_cast<float>(i) / static_cast<float>(steps) + stray.x / length;
            const float y = row.Y + row.Share * hills.GetHeight(along) + stray.y, z = row.Z + stray.z;
            line.corners.push_back(m_Sheet.IsRing ? PlaceInRing(along, y, z) : PlaceOnGrid(belt, row, along, y, z));
            line.corners.back().haze = row.Haze;
        }
        if (m_Sheet.IsRing) line.corners.back() = line.corners.front();
        return line;
    }

    /// A ring begins and ends behind the camera.
    static FacetCorner PlaceInRing(float along, float y, float radius) {
        const float angle = 2 * kPi * along;
        return {{-radius * std::sin(angle), y, -radius * std::cos(angle)}};
    }

    FacetCorner PlaceOnGrid(const LandBelt& belt, const LandRow& row, float along, float y, float z) const {
        const float x = Lerp(m_Left, m_Right, along), column = m_Grid.GetColumn(x);
        Vector3 point = m_Grid.Sample(column, row.At);
        if (belt.Smooth > 0) point.y = m_Grid.GetMeanHeight(column, row.At, belt.Smooth);
        if (m_Sheet.IsForeground) point.y = std::min(m_Grid.GetLowestOfOutline(), 0.0f);
        if (m_Sheet.Reach > 0) {
            const float sunk = ClampToUnitRange((std::abs(x) / m_Sheet.Reach - kLevelReach) / (1 - kLevelReach));
            point = {x, point.y - kSinkDepth * sunk * sunk, point.z};
        }
        return {point + Vector3{0, y, z}, {along, row.At / static_cast<float>(m_Grid.GetRowCount() - 1)}};
    }

    /// Like a zip: each facet takes the next corner of the row that is behind, or else the one with the shorter cut.
    static std::vector<Facet> CutStrip(std::span<const FacetCorner> near, std::span<const FacetCorner> far) {
        std::vector<Facet> facets;
        const size_t nearSteps = near.size() - 1, farSteps = far.size() - 1;
        for (size_t i = 0, j = 0; i < nearSteps || j < farSteps;) {
            const size_t nearWay = (2 * i + 1) * farSteps, farWay = (2 * j + 1) * nearSteps;
            const bool takesNear = nearWay != farWay ? nearWay < farWay
                                                     : Distance(near[i + 1].position, far[j].position) <=
                                                           Distance(near[i].position, far[j + 1].position);
            facets.push_back({near[i], far[j], takesNear ? near[i + 1] : far[j + 1]});
            ++(takesNear ? i : j);
        }
        return facets;
    }

    void PaintStrip(const Line& near, const Line& far) {
        const std::vector<Facet> facets = CutStrip(near.corners, far.corners);
        for (const Facet& facet : facets) {
            const float height = (facet[0].position.y + facet[1].position.y + facet[2].position.y) / 3;
            const float shade = 1 + near.belt->Vary * Stray();
            m_Painter.AddFacet(facet, height > near.belt->SnowLine ? Color::kWhite
                                                                   : near.row->Paint * Color{shade, shade, shade, 1});
        }
        for (const Planting& planting : near.row->Plants) Plant(planting, facets, near.length);
    }

    /// Each clump keeps to its own stretch, so that none stands in another and no stretch is bare.
    void Plant(const Planting& planting, std::span<const Facet> facets, float length) {
        const int count = static_cast<int>(facets.size());
        const int clumps = std::min(Mathf::FloorToInteger(length / planting.Every), kMostCorners);
        for (int clump = 0; clump < clumps; ++clump) {
            const int middle = m_Random.RangeInt(count * clump / clumps, count * (clump + 1) / clumps);
            for (int left = m_Random.RangeInt(0, planting.Clump); left >= 0; --left)
                PlantOne(planting, facets[static_cast<size_t>(std::min(middle + left % 3, count - 1))]);
        }
    }

    void PlantOne(const Planting& planting, const Facet& facet) {
        const float lift = Draw(m_Random, planting.Lift);
        if (lift == 0 && !planting.Clings && GetNormal(facet).y < kSteepestSoil) return;
        const Vector3 weights = m_Random.BarycentricWeights();
        FacetCorner place = {{0, lift, 0}, facet[0].uv};
        for (int i = 0; const FacetCorner& corner : facet) {
            place.position += corner.position * weights[i];
            place.haze += corner.haze * weights[i++];
        }
        const float bearing = RadiansToDegrees(std::atan2(place.position.x, place.position.z));
        const Quaternion turn = EulerDegreesToQuaternion({0, lift > 0 ? bearing : m_Random.Range(0, 360), 0});
        const Vector3 size = Vector3::kOne * Draw(m_Random, planting.Size);
        if (IsTooSmallToSee(planting.Model->GetBounds().extent.y * size.y, place.position.x)) return;
        if (IsInClearing(place.position, m_Grid.GetStartOfOutline())) return;
        m_Painter.AddModel(*planting.Model, Matrix4x4().SetTRS(place.position, turn, size), [&](const Vector3& point) {
            return FacetCorner{point, place.uv, place.haze};
        });
    }

    float Stray() { return m_Random.Range(-1, 1); }

    const LandSheet& m_Sheet;
    const GroundGrid& m_Grid;
    RandomGenerator& m_Random;
    FacetPainter& m_Painter;
    float m_Left, m_Right;
};

} // namespace

void PaintSheet(const LandSheet& sheet, const GroundGrid& grid, RandomGenerator& random, FacetPainter& painter) {
    SheetMaker(sheet, grid, random, painter).Make();
}
