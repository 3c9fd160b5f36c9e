// A list becomes a strip greedily. Sorting the edges finds each triangle's neighbours. Triangles with few neighbours
// are the easiest to leave stranded, so they start first: each grows a run across each of its three edges, in both
// directions, and keeps the longest. Repeated indices join the runs.

#include "Runtime/Meshes/TriangleStrips.h"

#include <algorithm>
#include <array>
#include <limits>
#include <numeric>

namespace Nuvak {

namespace {

template <class Index> bool IsTriangle(const Index* corners) {
    return corners[0] != corners[1] && corners[1] != corners[2] && corners[0] != corners[2];
}

class TriangleStripifier {
public:
    /// False when more than two triangles meet at an edge.
    bool SetTriangles(std::span<const uint32_t> indices) {
        for (size_t i = 0; i + 2 < indices.size(); i += 3)
            if (IsTriangle(&indices[i])) m_Triangles.push_back({{indices[i], indices[i + 1], indices[i + 2]}});
        return FindNeighbours();
    }

    std::vector<uint32_t> Stripify() {
        std::vector<int> starts(m_Triangles.size());
        std::iota(starts.begin(), starts.end(), 0);
        std::ranges::stable_sort(starts, std::ranges::greater(),
                                 [&](int start) { return std::ranges::count(m_Triangles[start].neighbours, kNone); });
        std::vector<uint32_t> strip;
        for (const int start : starts)
            if (m_Triangles[start].lastAttempt != kTaken) Join(strip, TakeBestRun(start));
        return strip;
    }

private:
    static constexpr int kNone = -1;
    static constexpr int kTaken = std::numeric_limits<int>::max();

    struct Triangle {
        std::array<uint32_t, 3> corners;
        std::array<int, 3> neighbours = {kNone, kNone, kNone}; ///< each across from the corner of its number
        int lastAttempt = 0;                                   ///< that passed it; kTaken once it is in the strip
    };

    struct Edge {
        uint32_t low, high;
        int triangle;
        int oppositeCorner;
        bool runsUp; ///< whether the triangle goes from `low` to `high`
    };

    struct Run {
        std::vector<uint32_t> indices;
        std::vector<int> triangles;
        bool isTurned = false; ///< whether `indices` show their backs
    };

    std::vector<Edge> SortEdges() const {
        std::vector<Edge> edges;
        edges.reserve(m_Triangles.size() * 3);
        for (int triangle = 0; triangle < std::ssize(m_Triangles); ++triangle)
            for (int corner = 0; corner < 3; ++corner) {
                const auto& corners = m_Triangles[triangle].corners;
                const uint32_t from = corners[(corner + 1) % 3], to = corners[(corner + 2) % 3];
                edges.push_back({std::min(from, to), std::max(from, to), triangle, corner, from < to});
            }
        std::ranges::sort(edges, {}, [](const Edge& edge) { return uint64_t{edge.high} << 32 | edge.low; });
        return edges;
    }

    bool FindNeighbours() {
        const std::vector<Edge> edges = SortEdges();
        const auto isSame = [](const Edge& a, const Edge& b) { return a.low == b.low && a.high == b.high; };
        for (size_t i = 1; i < edges.size(); ++i) {
            const Edge &a = edges[i - 1], &b = edges[i];
            if (!isSame(a, b)) continue;
            if (i >= 2 && isSame(edges[i - 2], b)) return false;
            if (a.runsUp == b.runsUp) continue; // one shows its back beside the other's front, which no strip can
            m_Triangles[a.triangle].neighbours[a.oppositeCorner] = b.triangle;
            m_Triangles[b.triangle].neighbours[b.oppositeCorner] = a.triangle;
        }
        return true;
    }

    /// Goes on from a triangle whose corners are the last three indices, across the edge of the last two.
    void Extend(Run& run, int triangle) {
        while (true) {
            const auto last = run.indices.end();
            const Triangle& current = m_Triangles[triangle];
            triangle = current.neighbours[std::ranges::find(current.corners, last[-3]) - current.corners.begin()];
            if (triangle == kNone || m_Triangles[triangle].lastAttempt >= m_Attempt) return;
            Triangle& next = m_Triangles[triangle];
            next.lastAttempt = m_Attempt;
            run.triangles.push_back(triangle);
            run.indices.push_back(next.corners[0] ^ next.corners[1] ^ next.corners[2] ^ last[-2] ^ last[-1]);
        }
    }

    Run TryRun(int start, int firstCorner) {
        Triangle& triangle = m_Triangles[start];
        triangle.lastAttempt = ++m_Attempt;
        Run run = {{triangle.corners.begin(), triangle.corners.end()}, {start}};
        std::ranges::rotate(run.indices, run.indices.begin() + firstCorner);
        Extend(run, start);
        std::ranges::reverse(run.indices);
        run.isTurned = run.indices.size() % 2 != 0;
        Extend(run, start);
        return run;
    }

    std::vector<uint32_t> TakeBestRun(int start) {
        Run best;
        for (const int firstCorner : {0, 2, 1})
            if (Run run = TryRun(start, firstCorner); run.indices.size() > best.indices.size()) best = std::move(run);
        for (const int triangle : best.triangles) m_Triangles[triangle].lastAttempt = kTaken;
        if (best.isTurned) TurnOver(best.indices);
        return std::move(best.indices);
    }

    static void TurnOver(std::vector<uint32_t>& run) {
        if (run.size() <= 4) return std::swap(run[1], run[2]);
        std::ranges::reverse(run); // which turns only a run of odd length
        if (run.size() % 2 == 0) run.insert(run.begin(), run.front());
    }

    /// The run's first triangle has to stand at an even place.
    static void Join(std::vector<uint32_t>& strip, std::span<const uint32_t> run) {
        if (!strip.empty()) strip.insert(strip.end(), {strip.back(), run[0]});
        if (strip.size() % 2 != 0) {
            if (run[0] == run[1])
                run = run.subspan(1);
            else
                strip.push_back(run[0]);
        }
        strip.insert(strip.end(), run.begin(), run.end());
    }

    std::vector<Triangle> m_Triangles;
    int m_Attempt = 0; // counts the runs tried, so that nothing has to be cleared between them
};

template <class Index> int CountTriangles(std::span<const Index> strip) {
    int count = 0;
    for (size_t i = 0; i + 2 < strip.size(); ++i) count += IsTriangle(&strip[i]);
    return count;
}

} // namespace

int CountTrianglesInStrip(std::span<const uint16_t> strip) { return CountTriangles(strip); }
int CountTrianglesInStrip32(std::span<const uint32_t> strip) { return CountTriangles(strip); }

void StripToTriangles(std::span<const uint16_t> strip, std::vector<uint32_t>& triangles) {
    for (size_t i = 0; i + 2 < strip.size(); ++i) {
        const uint16_t* corners = &strip[i];
        const bool isTurned = i % 2;
        if (IsTriangle(corners)) triangles.insert(triangles.end(), {corners[isTurned], corners[!isTurned], corners[2]});
    }
}

bool TrianglesToStrip(std::span<const uint32_t> triangles, std::vector<uint32_t>& strip) {
    TriangleStripifier stripifier;
    if (!stripifier.SetTriangles(triangles)) return false;
    std::vector<uint32_t> made = stripifier.Stripify();
    if (made.empty()) return false;
    strip = std::move(made);
    return true;
}

} // namespace Nuvak
