#include "Runtime/Meshes/TriangleStrips.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <array>
#include <random>

using namespace Nuvak;

namespace {

using Indices = std::vector<uint32_t>;
using Triangle = std::array<uint32_t, 3>;

/// Equal for two lists of the same triangles with the same fronts.
std::vector<Triangle> Sorted(const Indices& list) {
    std::vector<Triangle> triangles;
    for (size_t i = 0; i < list.size(); i += 3) {
        Triangle& triangle = triangles.emplace_back(Triangle{list[i], list[i + 1], list[i + 2]});
        std::ranges::rotate(triangle, std::ranges::min_element(triangle));
    }
    std::ranges::sort(triangles);
    return triangles;
}

std::vector<Triangle> MakeGrid(uint32_t columns, uint32_t rows) {
    std::vector<Triangle> triangles;
    for (uint32_t row = 0; row < rows; ++row)
        for (uint32_t column = 0; column < columns; ++column) {
            const uint32_t first = row * (columns + 1) + column, above = first + columns + 1;
            triangles.insert(triangles.end(), {{first, above, first + 1}, {first + 1, above, above + 1}});
        }
    return triangles;
}

Indices Flatten(const std::vector<Triangle>& triangles) {
    Indices list;
    for (const Triangle& triangle : triangles) list.insert(list.end(), triangle.begin(), triangle.end());
    return list;
}

} // namespace

TEST(TriangleStrips, AreMadeOfListsThatHaveOne) {
    const Indices untouched = {9};
    const struct {
        const char* name;
        Indices list, strip;
    } cases[] = {
        {"one", {0, 1, 2}, {2, 0, 1}},
        {"neighbours", {0, 1, 2, 2, 1, 3}, {3, 2, 1, 0}},
        {"apart", {0, 1, 2, 3, 4, 5}, {2, 0, 1, 1, 5, 5, 5, 3, 4}},
        {"one without an area", {0, 1, 1, 0, 1, 2}, {2, 0, 1}},
        {"three at an edge", {0, 1, 2, 1, 0, 3, 0, 1, 4}, untouched},
        {"none", {}, untouched},
    };
    for (const auto& [name, list, expected] : cases) {
        Indices strip = untouched;
        EXPECT_EQ(TrianglesToStrip(list, strip), expected != untouched) << name;
        EXPECT_EQ(strip, expected) << name;
    }
}

TEST(TriangleStrips, KeepEveryTriangleAndItsFront) {
    std::minstd_rand random(1);
    for (uint32_t round = 0; round < 200; ++round) {
        // With holes, in any order, and a few turned over.
        std::vector<Triangle> triangles = MakeGrid(1 + round % 7, 1 + round % 5);
        std::ranges::shuffle(triangles, random);
        triangles.resize(triangles.size() - random() % (triangles.size() / 2));
        for (Triangle& triangle : triangles) {
            std::ranges::rotate(triangle, triangle.begin() + random() % 3);
            if (random() % 10 == 0) std::swap(triangle[0], triangle[1]);
        }

        Indices strip, unrolled;
        ASSERT_TRUE(TrianglesToStrip(Flatten(triangles), strip));
        const std::vector<uint16_t> stored(strip.begin(), strip.end());
        StripToTriangles(stored, unrolled);
        ASSERT_EQ(Sorted(unrolled), Sorted(Flatten(triangles))) << "round " << round;
        ASSERT_EQ(CountTrianglesInStrip(stored), std::ssize(triangles));
    }
}

TEST(TriangleStrips, OfAGroundTakeLittleMoreThanOneIndexATriangle) {
    const std::vector<Triangle> triangles = MakeGrid(1000, 20);
    Indices strip;
    ASSERT_TRUE(TrianglesToStrip(Flatten(triangles), strip));
    EXPECT_LT(strip.size(), triangles.size() * 1.1);
}
