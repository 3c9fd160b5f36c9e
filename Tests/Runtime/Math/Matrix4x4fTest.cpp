#include "Runtime/Math/Matrix4x4f.h"

#include "Runtime/Math/Matrix3x3f.h"
#include "Runtime/Math/Quaternionf.h"
#include "Runtime/Math/Random.h"

#include <gmock/gmock.h>

#include <string>

using namespace Nuvak;

namespace {

Matrix4x4f RandomMatrix(RandomGenerator& random) {
    Matrix4x4f matrix;
    for (float& element : matrix.m) element = random.Range(-2, 2);
    return matrix;
}

struct RandomPose {
    explicit RandomPose(RandomGenerator& random)
        : position(random.InsideUnitSphere() * 10), scale{random.Range(0.5f, 2), random.Range(0.5f, 2), -1.5f},
          rotation(AxisAngleToQuaternion(random.OnUnitSphere(), random.Range(0, kPi))) {}

    Vector3f position, scale;
    Quaternionf rotation;
};

} // namespace

TEST(Matrix4x4f, ProductsSumInTheOrderOfTheColumnsAlsoInPlace) {
    RandomGenerator random(1);
    const Matrix4x4f a = RandomMatrix(random), b = RandomMatrix(random);
    Matrix4x4f expected;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column)
            expected(row, column) = ((a(row, 0) * b(0, column) + a(row, 1) * b(1, column)) + a(row, 2) * b(2, column)) +
                                    a(row, 3) * b(3, column);
    EXPECT_EQ(a * b, expected);

    Matrix4x4f left = a, right = b;
    MultiplyMatrices4x4(left, b, left);
    MultiplyMatrices4x4(a, right, right);
    EXPECT_EQ(left, expected);
    EXPECT_EQ(right, expected);
}

TEST(Matrix4x4f, PosesAreProductsOfTheirParts) {
    RandomGenerator random(2);
    const RandomPose pose(random);
    const Matrix4x4f parts = Matrix4x4f().SetTranslate(pose.position) * QuaternionToMatrix4x4(pose.rotation) *
                             Matrix4x4f().SetScale(pose.scale);
    EXPECT_TRUE(MatricesEqualWithin(Matrix4x4f().SetTRS(pose.position, pose.rotation, pose.scale), parts, 1e-5f));

    Matrix4x4f steps = QuaternionToMatrix4x4(pose.rotation);
    steps.Translate(Conjugate(pose.rotation) * pose.position).Scale(pose.scale);
    EXPECT_TRUE(MatricesEqualWithin(steps, parts, 1e-5f));

    const Matrix4x4f there = Matrix4x4f().SetTR(pose.position, pose.rotation);
    const Matrix4x4f back = Matrix4x4f().SetTRInverse(pose.position, pose.rotation);
    EXPECT_TRUE(MatricesEqualWithin(there * back, Matrix4x4f(), 1e-5f));
}

TEST(Matrix4x4f, InverseUndoesTheMatrixOrIsZero) {
    RandomGenerator random(3);
    for (int i = 0; i < 50; ++i) {
        const RandomPose pose(random);
        Matrix4x4f matrix = Matrix4x4f().SetTRS(pose.position, pose.rotation, pose.scale);
        const Matrix4x4f original = matrix;
        ASSERT_TRUE(InvertMatrix4x4(matrix, matrix));
        EXPECT_TRUE(MatricesEqualWithin(matrix * original, Matrix4x4f(), 1e-4f));
    }

    // Needs rows exchanged at every step.
    const Matrix4x4f shifted = {{0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 1, 0, 0, 0}};
    Matrix4x4f inverse;
    ASSERT_TRUE(InvertMatrix4x4(shifted, inverse));
    EXPECT_EQ(inverse * shifted, Matrix4x4f());

    EXPECT_FALSE(InvertMatrix4x4(Matrix4x4f().SetScale({1, 0, 1}), inverse));
    EXPECT_EQ(inverse, (Matrix4x4f{.m = {}}));
}

TEST(Matrix4x4f, NormalsStayPerpendicularUnderUnevenScale) {
    RandomGenerator random(4);
    const RandomPose pose(random);
    const Matrix4x4f matrix = Matrix4x4f().SetTRS(pose.position, pose.rotation, pose.scale);
    Matrix3x3f normalMatrix = Matrix3x3f::FromMatrix4x4(matrix);
    ASSERT_TRUE(normalMatrix.InvertTranspose());
    EXPECT_NEAR(Dot(normalMatrix * Vector3f{1, 1, 0}, TransformDirection3x3(matrix, {1, -1, 3})), 0, 1e-5f);
}

TEST(Matrix4x4f, ProjectionsMapTheirVolumeToTheUnitCube) {
    Vector3f point;
    const Matrix4x4f ortho = Matrix4x4f().SetOrtho(-2, 6, 1, 3, 0.5f, 10);
    ASSERT_TRUE(ortho.ProjectPoint({-2, 1, -0.5f}, point));
    EXPECT_NEAR(Distance(point, {-1, -1, -1}), 0, 1e-5f);
    ASSERT_TRUE(ortho.ProjectPoint({6, 3, -10}, point));
    EXPECT_NEAR(Distance(point, {1, 1, 1}), 0, 1e-5f);

    const Matrix4x4f perspective = Matrix4x4f().SetPerspective(90, 2, 1, 100);
    ASSERT_TRUE(perspective.ProjectPoint({2, 1, -1}, point));
    EXPECT_NEAR(Distance(point, {1, 1, -1}), 0, 1e-5f);
    ASSERT_TRUE(perspective.ProjectPoint({-200, -100, -100}, point));
    EXPECT_NEAR(Distance(point, {-1, -1, 1}), 0, 1e-5f);
    EXPECT_FALSE(perspective.ProjectPoint({1, 1, 0}, point)) << "the eye itself has no image";
    EXPECT_EQ(point, Vector3f::kZero);
}

TEST(Matrix4x4f, IsStoredRowByRow) {
    struct Recorder {
        void Transfer(float& value, const char* name) {
            fields.push_back(name + std::string(" ") + std::to_string(int(value)));
        }
        std::vector<std::string> fields;
    } recorder;
    Matrix4x4f matrix;
    for (int i = 0; i < 16; ++i) matrix.m[i] = static_cast<float>(i);
    matrix.Transfer(recorder);
    EXPECT_THAT(recorder.fields,
                testing::ElementsAre("e00 0", "e01 4", "e02 8", "e03 12", "e10 1", "e11 5", "e12 9", "e13 13", "e20 2",
                                     "e21 6", "e22 10", "e23 14", "e30 3", "e31 7", "e32 11", "e33 15"));
}
