#include "Tools/Import/Solids.h"

#include "Runtime/Math/Quaternionf.h"

#include <algorithm>
#include <numbers>
#include <set>
#include <utility>

namespace Nuvak {

namespace {

/// Of a regular polygon in the unit circle, turned so that a square has its sides along the axes.
Vector2f GetCircleCorner(int index, int sides) {
    const float angle = 2 * kPi * (static_cast<float>(index) + 0.5f) / static_cast<float>(sides);
    return {std::sin(angle), -std::cos(angle)};
}

/// The convex outline of points in one plane, facing along `normal`.
Polygon WrapPoints(const Polygon& points, const Vector3f& normal, float tolerance) {
    const auto distanceFrom = [](const Vector3f& from) { return [=](const Vector3f& p) { return Distance(from, p); }; };
    Polygon outline = {std::ranges::max(points, {}, distanceFrom(points[0]))};
    while (outline.size() < points.size()) {
        const Vector3f last = outline.back();
        Vector3f next = last;
        for (const Vector3f& point : points) {
            const float inside = Dot(Cross(NormalizeSafe(next - last), point - last), normal);
            if (inside < -tolerance || (inside <= tolerance && Distance(last, point) > Distance(last, next)))
                next = point;
        }
        if (Distance(next, outline[0]) <= tolerance) break;
        outline.push_back(next);
    }
    return outline;
}

/// Without the points that repeat their neighbour; empty when no area is left.
Polygon RemoveRepeats(Polygon polygon) {
    polygon.erase(std::unique(polygon.begin(), polygon.end()), polygon.end());
    if (polygon.front() == polygon.back()) polygon.pop_back();
    return polygon.size() < 3 ? Polygon() : polygon;
}

Skin JoinSections(const Sections& sections, bool isLoop) {
    Skin skin;
    for (size_t i = 0; i + !isLoop < sections.size(); ++i) {
        const Polygon &from = sections[i], &to = sections[(i + 1) % sections.size()];
        std::vector<Polygon>& band = skin.bands.emplace_back();
        for (size_t a = 0; a < from.size(); ++a) {
            const size_t b = (a + 1) % from.size();
            if (Polygon side = RemoveRepeats({from[a], from[b], to[b], to[a]}); !side.empty()) band.push_back(side);
        }
    }
    if (isLoop) return skin;
    skin.firstCap = RemoveRepeats({sections.front().rbegin(), sections.front().rend()});
    skin.lastCap = RemoveRepeats(sections.back());
    return skin;
}

/// Then it encloses less than nothing.
bool IsInsideOut(const Skin& skin, const Vector3f& nearby) {
    const auto getVolume = [&](const Polygon& p) { return p.empty() ? 0 : Dot(p[0] - nearby, GetAreaVector(p)); };
    float volume = getVolume(skin.firstCap) + getVolume(skin.lastCap);
    for (const std::vector<Polygon>& band : skin.bands)
        for (const Polygon& side : band) volume += getVolume(side);
    return volume < 0;
}

/// An outline at z, with every edge moved inwards.
Polygon InsetOutline(std::span<const Vector2f> outline, float inset, float z) {
    Polygon points, moved;
    for (const Vector2f point : outline) points.push_back({point.x, point.y, z});
    const Vector3f normal = NormalizeSafe(GetAreaVector(points));
    for (size_t i = 0, count = points.size(); i < count; ++i) {
        const Vector3f a = NormalizeSafe(Cross(normal, points[i] - points[(i + count - 1) % count]));
        const Vector3f b = NormalizeSafe(Cross(normal, points[(i + 1) % count] - points[i]));
        constexpr float kSharpestMitre = 0.1f;
        moved.push_back(points[i] + (a + b) * (inset / std::max(1 + Dot(a, b), kSharpestMitre)));
    }
    return moved;
}

} // namespace

// Each plane through three points that has all the others on one side holds a face.
std::vector<Polygon> MakeHull(std::span<const Vector3f> points) {
    float tolerance = 0;
    for (const Vector3f& point : points) tolerance = std::max(tolerance, Distance(point, points[0]) * 1e-4f);

    std::vector<Polygon> faces;
    std::set<std::vector<size_t>> known;
    const auto tryPlane = [&](const Vector3f& origin, const Vector3f& normal) {
        std::vector<size_t> within;
        Polygon face;
        for (size_t i = 0; i < points.size(); ++i) {
            const float height = Dot(points[i] - origin, normal);
            if (height > tolerance) return;
            if (height < -tolerance) continue;
            within.push_back(i);
            face.push_back(points[i]);
        }
        if (known.insert(within).second) faces.push_back(WrapPoints(face, normal, tolerance));
    };
    for (size_t a = 0; a < points.size(); ++a)
        for (size_t b = 0; b < a; ++b)
            for (size_t c = 0; c < b; ++c) {
                const Vector3f across = Cross(NormalizeSafe(points[b] - points[a]), points[c] - points[a]);
                if (across.Length() <= tolerance) continue;
                tryPlane(points[a], Normalize(across));
                tryPlane(points[a], -Normalize(across));
            }
    return faces;
}

std::vector<Polygon> MakeBox(const Vector3f& size, float bevel, Vector2f taper) {
    std::vector<Vector3f> points;
    for (int corner = 0; corner < 8; ++corner)
        for (int axis = 0; axis < 3; ++axis) {
            Vector3f point = size / 2 - Vector3f::kOne * bevel;
            point[axis] += bevel;
            point = Scale(point, {corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f, corner & 4 ? 1.0f : -1.0f});
            const float height = corner & 2 ? 1 : 0;
            points.push_back(Scale(point, Lerp(Vector3f::kOne, {taper.x, 1, taper.y}, height)));
        }
    return MakeHull(points);
}

std::vector<Polygon> MakeBall(int detail) {
    std::vector<Vector3f> points;
    for (const float a : {-1.0f, 1.0f})
        for (const float b : {-std::numbers::phi_v<float>, std::numbers::phi_v<float>})
            for (const Vector3f& point : {Vector3f{0, a, b}, {a, b, 0}, {b, 0, a}}) points.push_back(Normalize(point));
    std::vector<Polygon> triangles = MakeHull(points);
    for (; detail > 0; --detail)
        for (const Polygon& t : std::exchange(triangles, {})) {
            const Vector3f a = Normalize(t[0] + t[1]), b = Normalize(t[1] + t[2]), c = Normalize(t[2] + t[0]);
            triangles.insert(triangles.end(), {{t[0], a, c}, {t[1], b, a}, {t[2], c, b}, {a, b, c}});
        }
    return triangles;
}

Skin MakeSkin(Sections sections, bool isLoop) {
    if (IsInsideOut(JoinSections(sections, isLoop), sections[0][0]))
        for (Polygon& section : sections) std::ranges::reverse(section);
    return JoinSections(sections, isLoop);
}

Sections TurnOutline(std::span<const Vector2f> outline, int sides) {
    Sections sections;
    for (const Vector2f point : outline) {
        Polygon& section = sections.emplace_back();
        for (int i = 0; i < sides; ++i) {
            const Vector2f corner = GetCircleCorner(i, sides) * point.x;
            section.push_back({corner.x, point.y, corner.y});
        }
    }
    return sections;
}

Sections ExtrudeOutline(std::span<const Vector2f> outline, float depth, float bevel) {
    const float end = depth / 2;
    return {InsetOutline(outline, bevel, -end), InsetOutline(outline, 0, bevel - end),
            InsetOutline(outline, 0, end - bevel), InsetOutline(outline, bevel, end)};
}

Sections SweepPath(std::span<const Vector3f> path, std::span<const float> radii, int sides, float wide, bool isLoop) {
    const size_t count = path.size();
    const auto getDirection = [&](size_t from) { return NormalizeSafe(path[(from + 1) % count] - path[from]); };
    Vector3f along = getDirection(isLoop ? count - 1 : 0);
    Vector3f across = std::abs(along.z) < 0.99f ? Vector3f::kForward : Vector3f::kRight;
    OrthonormalizeVectors(along, across);

    Sections sections;
    for (size_t i = 0; i < count; ++i) {
        const Vector3f onward = isLoop || i + 1 < count ? getDirection(i) : along;
        const Vector3f mitre = NormalizeSafe(along + onward);
        constexpr float kSharpestMitre = 0.25f;
        Polygon& section = sections.emplace_back();
        for (int side = 0; side < sides; ++side) {
            const Vector2f corner = GetCircleCorner(side, sides) * radii[i];
            const Vector3f offset = across * (corner.x * wide) + Cross(along, across) * corner.y;
            section.push_back(path[i] + offset -
                              along * (Dot(offset, mitre) / std::max(Dot(along, mitre), kSharpestMitre)));
        }
        across = FromToRotationQuaternionSafe(along, onward) * across;
        along = onward;
    }
    return sections;
}

} // namespace Nuvak
