#include "Runtime/Math/Quaternionf.h"

#include "Runtime/Math/Random.h"

#include <gtest/gtest.h>

using namespace Nuvak;

namespace {

constexpr float kTolerance = 1e-5f;

void ExpectNear(const Vector3f& actual, const Vector3f& expected, float tolerance = kTolerance) {
    EXPECT_NEAR(Distance(actual, expected), 0, tolerance)
        << "(" << actual.x << ", " << actual.y << ", " << actual.z << ") instead of (" << expected.x << ", "
        << expected.y << ", " << expected.z << ")";
}

/// q and -q are the same rotation.
void ExpectSameRotation(const Quaternionf& actual, const Quaternionf& expected) {
    EXPECT_NEAR(std::abs(Dot(actual, expected)), 1, kTolerance);
}

Quaternionf RandomRotation(RandomGenerator& random) {
    return AxisAngleToQuaternion(random.OnUnitSphere(), random.Range(-kPi, kPi));
}

} // namespace

TEST(Quaternionf, EulerAnglesTurnAboutZThenXThenY) {
    const float quarter = kPi / 2;
    ExpectNear(EulerToQuaternion({0, quarter, 0}) * Vector3f::kForward, Vector3f::kRight);
    ExpectNear(EulerToQuaternion({quarter, 0, 0}) * Vector3f::kUp, Vector3f::kForward);
    ExpectNear(EulerToQuaternion({0, 0, quarter}) * Vector3f::kRight, Vector3f::kUp);
    // About z: right to up. About x: up to forward. About y: forward to right.
    ExpectNear(EulerToQuaternion({quarter, quarter, quarter}) * Vector3f::kRight, Vector3f::kRight);
}

TEST(Quaternionf, ProductsAndMatricesAgree) {
    RandomGenerator random(1);
    for (int i = 0; i < 100; ++i) {
        const Quaternionf a = RandomRotation(random), b = RandomRotation(random);
        const Vector3f v = random.OnUnitSphere();
        ExpectNear((a * b) * v, a * (b * v));
        ExpectNear((QuaternionToMatrix3x3(a) * QuaternionToMatrix3x3(b)) * v, a * (b * v));
        ExpectNear(Conjugate(a) * (a * v), v);
    }
}

TEST(Quaternionf, SurvivesTheWayThroughMatricesAndEulerAngles) {
    RandomGenerator random(2);
    std::vector<Quaternionf> rotations = {{0, 0, 0, 1}, {1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
    for (int i = 0; i < 100; ++i) rotations.push_back(RandomRotation(random));
    for (const Quaternionf& rotation : rotations) {
        ExpectSameRotation(Matrix3x3ToQuaternion(QuaternionToMatrix3x3(rotation)), rotation);
        ExpectSameRotation(EulerToQuaternion(QuaternionToEuler(rotation)), rotation);
    }
}

TEST(Quaternionf, EulerAnglesStraightUpAndDownHaveNoTurnAboutZ) {
    for (const float x : {kPi / 2, -kPi / 2}) {
        const Quaternionf rotation = EulerToQuaternion({x, 0.5f, 0.25f});
        Vector3f radians;
        EXPECT_FALSE(Matrix3x3ToEuler(QuaternionToMatrix3x3(rotation), radians));
        EXPECT_EQ(radians.z, 0);
        ExpectSameRotation(EulerToQuaternion(radians), rotation);
    }
}

TEST(Quaternionf, WrappingKeepsAnglesThatAreZeroButForRounding) {
    Vector3f radians = {-0.00005f, -0.5f, 6.5f};
    WrapEulerAngles(radians);
    ExpectNear(radians, {-0.00005f, 5.7831855f, 6.5f - 2 * kPi}, 1e-6f);
}

TEST(Quaternionf, SlerpTurnsEvenlyAndTheShortWay) {
    const auto turn = [](float angle) { return AxisAngleToQuaternion(Vector3f::kUp, angle); };
    for (const float t : {0.0f, 0.25f, 0.5f, 1.0f}) {
        ExpectSameRotation(Slerp(turn(0), turn(2), t), turn(2 * t));
        ExpectSameRotation(Slerp(turn(0), -turn(2), t), turn(2 * t));
        ExpectSameRotation(Slerp(turn(0), turn(0.1f), t), turn(0.1f * t));
    }
    EXPECT_EQ(Slerp(turn(0), turn(0.5f), 0.25f), Lerp(turn(0), turn(0.5f), 0.25f)) << "close rotations blend linearly";
}

TEST(Quaternionf, FindsTheRotationBetweenDirections) {
    RandomGenerator random(3);
    for (int i = 0; i < 100; ++i) {
        const Vector3f from = random.OnUnitSphere(), to = random.OnUnitSphere();
        ExpectNear(FromToRotationQuaternionSafe(from * 3, to * 0.5f) * from, to);
        ExpectNear(FromToRotationQuaternion(from, -from) * from, -from);
        ExpectNear(FromToRotationQuaternion(from, from) * from, from);
    }
    EXPECT_EQ(FromToRotationQuaternionSafe(Vector3f::kZero, Vector3f::kUp), Quaternionf::kIdentity);
}

TEST(Quaternionf, LooksAlongTheViewWithItsTopUp) {
    Quaternionf rotation;
    ASSERT_TRUE(LookRotation({3, 0, 0}, {1, 5, 0}, rotation));
    ExpectNear(rotation * Vector3f::kForward, Vector3f::kRight);
    ExpectNear(rotation * Vector3f::kUp, Vector3f::kUp);

    const Quaternionf before = rotation;
    EXPECT_FALSE(LookRotation(Vector3f::kUp, Vector3f::kUp, rotation));
    EXPECT_FALSE(LookRotation(Vector3f::kZero, Vector3f::kUp, rotation));
    EXPECT_EQ(rotation, before);
}

TEST(Quaternionf, NormalizingWhatHasNoLengthGivesTheIdentity) {
    EXPECT_EQ(NormalizeSafe(Quaternionf{0, 0, 0, 0}), Quaternionf::kIdentity);
    EXPECT_EQ(NormalizeSafe(Quaternionf{0, 0.000009f, 0, 0}), Quaternionf::kIdentity);
    EXPECT_EQ(NormalizeSafe(Quaternionf{0, 2, 0, 0}), (Quaternionf{0, 1, 0, 0}));
}

TEST(Vector3f, OrthonormalizingAlwaysGivesTwoPerpendicularUnitVectors) {
    RandomGenerator random(4);
    std::vector<std::pair<Vector3f, Vector3f>> pairs = {{{}, {}}, {{0, 0, 2}, {0, 0, 1}}, {{0, 3, 0}, {}}};
    for (int i = 0; i < 20; ++i) pairs.emplace_back(random.OnUnitSphere() * 5, random.OnUnitSphere());
    for (auto [a, b] : pairs) {
        OrthonormalizeVectors(a, b);
        EXPECT_NEAR(a.Length(), 1, kTolerance);
        EXPECT_NEAR(b.Length(), 1, kTolerance);
        EXPECT_NEAR(Dot(a, b), 0, kTolerance);
    }
}
