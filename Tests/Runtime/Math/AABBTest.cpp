#include "Runtime/Math/AABB.h"

#include "Runtime/Math/Plane.h"
#include "Runtime/Math/Random.h"
#include "Runtime/Math/Rectf.h"

#include <gtest/gtest.h>

using namespace Nuvak;

static void ExpectNear(const AABB& actual, const AABB& expected) {
    EXPECT_NEAR(Distance(actual.center, expected.center), 0, 1e-4f);
    EXPECT_NEAR(Distance(actual.extent, expected.extent), 0, 1e-4f);
}

TEST(AABB, TransformedBoxIsTheSmallestAroundItsCorners) {
    RandomGenerator random(1);
    for (int i = 0; i < 50; ++i) {
        const AABB box = {random.OnUnitSphere() * 3, Abs(random.OnUnitSphere())};
        const Vector3f position = random.OnUnitSphere() * 5, scale = random.OnUnitSphere();
        const Quaternionf rotation = AxisAngleToQuaternion(random.OnUnitSphere(), random.Range(0, kPi));

        const auto boxAroundCorners = [&](const Matrix4x4f& matrix) {
            MinMaxAABB around;
            for (int corner = 0; corner < 8; ++corner) {
                const Vector3f signs = {corner & 1 ? 1.0f : -1.0f, corner & 2 ? 1.0f : -1.0f,
                                        corner & 4 ? 1.0f : -1.0f};
                around.Encapsulate(TransformPoint3x4(matrix, box.center + Scale(box.extent, signs)));
            }
            return around.ToAABB();
        };
        const Matrix4x4f scaled = Matrix4x4f().SetTRS(position, rotation, scale);
        ExpectNear(TransformAABBByMatrix4x4(box, scaled), boxAroundCorners(scaled));
        ExpectNear(TransformAABBByPositionRotation(box, position, rotation),
                   boxAroundCorners(Matrix4x4f().SetTR(position, rotation)));
        ExpectNear(InverseTransformAABBByPositionRotation(box, position, rotation),
                   boxAroundCorners(Matrix4x4f().SetTRInverse(position, rotation)));
    }
}

TEST(AABB, FindsTheNearestPoint) {
    const AABB box = {{1, 0, 0}, {1, 2, 3}};
    struct Case {
        Vector3f point, closest;
        float sqrDistance;
    };
    for (const Case& expected : {Case{{1.5f, 1, -1}, {1.5f, 1, -1}, 0}, Case{{2, 2, 3}, {2, 2, 3}, 0},
                                 Case{{5, 0, 0}, {2, 0, 0}, 9}, Case{{-2, -3, 5}, {0, -2, 3}, 9}}) {
        float sqrDistance;
        EXPECT_EQ(ClosestPointInAABB(expected.point, box, sqrDistance), expected.closest);
        EXPECT_EQ(sqrDistance, expected.sqrDistance);
    }
}

TEST(AABB, TouchingIsNoOverlap) {
    const AABB box = {{0, 0, 0}, {1, 1, 1}};
    EXPECT_FALSE(AABBsOverlap(box, {{2, 0, 0}, {1, 1, 1}}));
    EXPECT_TRUE(AABBsOverlap(box, {{1.5f, 1.5f, 1.5f}, {1, 1, 1}}));
    EXPECT_FALSE(AABBIntersectsSphere(box, {{0, 3, 0}, 2}));
    EXPECT_TRUE(AABBIntersectsSphere(box, {{0, 3, 0}, 2.01f}));
}

TEST(AABB, GrowsToHoldPointsAndBoxes) {
    AABB box = {{0, 0, 0}, {1, 1, 1}};
    box.Encapsulate({5, 0, -3});
    EXPECT_EQ(box, (AABB{{2, 0, -1}, {3, 1, 2}}));

    MinMaxAABB corners;
    corners.EncapsulateAABB(box);
    EXPECT_EQ(corners.ToAABB(), box);
}

TEST(AABB, OnlyABoxWhollyBehindAPlaneIsOutside) {
    const Plane planes[] = {{{1, 0, 0}, 0}, {{0, -1, 0}, 10}};
    EXPECT_TRUE(AABBInsidePlanes({{-0.5f, 0, 0}, {1, 1, 1}}, planes));
    EXPECT_FALSE(AABBInsidePlanes({{-1.5f, 0, 0}, {1, 1, 1}}, planes));
    EXPECT_FALSE(AABBInsidePlanes({{5, 12, 0}, {1, 1, 1}}, planes));
    EXPECT_TRUE(AABBInsidePlanes({{-1.5f, 0, 0}, {1, 1, 1}}, {}));
}

TEST(Rectf, ClippingKeepsTheSharedPart) {
    Rectf rect = {0, 0, 10, 10};
    ClipRectToRect(rect, {5, -5, 10, 8});
    EXPECT_EQ(rect, (Rectf{5, 0, 5, 3}));
    ClipRectToRect(rect, {20, 20, 5, 5});
    EXPECT_EQ(rect, (Rectf{20, 20, 0, 0}));
}
