// The kernels must give the bits of the plain sums below for every layout, and write nothing beside their vertices.

#include "Runtime/Math/VertexKernels.h"

#include "Runtime/Math/Random.h"

#include <gtest/gtest.h>

#include <bit>
#include <cstdint>
#include <vector>

using namespace Nuvak;

namespace {

constexpr size_t kVertexCount = 7;
constexpr size_t kBoneCount = 5;

std::vector<float> RandomFloats(RandomGenerator& random, size_t count) {
    std::vector<float> floats(count);
    for (float& value : floats) value = random.Range(-3, 3);
    return floats;
}

Matrix4x4f AnyMatrix(RandomGenerator& random) {
    Matrix4x4f matrix;
    for (float& element : matrix.m) element = random.Range(-2, 2);
    return matrix;
}

void AppendPoint(std::vector<float>& to, const Matrix4x4f& m, const float* v) {
    for (int row = 0; row < 3; ++row)
        to.push_back(((m(row, 3) + m(row, 0) * v[0]) + m(row, 1) * v[1]) + m(row, 2) * v[2]);
}
void AppendDirection(std::vector<float>& to, const Matrix4x4f& m, const float* v) {
    for (int row = 0; row < 3; ++row) to.push_back((m(row, 0) * v[0] + m(row, 1) * v[1]) + m(row, 2) * v[2]);
}

/// One vertex after the other, its parts given apart.
void AppendVertex(std::vector<float>& to, VertexLayout layout, const Matrix4x4f& matrix, const float* position,
                  const float* extraWords, const float* tangent) {
    AppendPoint(to, matrix, position);
    if (layout.directions != VertexLayout::kNone) AppendDirection(to, matrix, position + 3);
    to.insert(to.end(), extraWords, extraWords + layout.extraWords);
    if (layout.directions == VertexLayout::kNormalAndTangent) {
        AppendDirection(to, matrix, tangent);
        to.push_back(tangent[3]);
    }
}

/// Compares bits, since a copied word may be no number.
void ExpectSameBits(const std::vector<float>& actual, const std::vector<float>& expected) {
    ASSERT_EQ(actual.size(), expected.size());
    for (size_t i = 0; i < actual.size(); ++i)
        ASSERT_EQ(std::bit_cast<uint32_t>(actual[i]), std::bit_cast<uint32_t>(expected[i])) << "float " << i;
}

std::vector<VertexLayout> AllLayouts() {
    std::vector<VertexLayout> layouts;
    for (const auto directions : {VertexLayout::kNone, VertexLayout::kNormal, VertexLayout::kNormalAndTangent})
        for (int extraWords = 0; extraWords <= 5; ++extraWords) layouts.push_back({directions, extraWords});
    return layouts;
}

template <int Bones> struct Influence {
    float weights[Bones];
    int32_t bones[Bones];
};

template <int Bones> void TestSkinning() {
    RandomGenerator random(Bones);
    std::vector<Matrix4x4f> bones;
    for (size_t i = 0; i < kBoneCount; ++i) bones.push_back(AnyMatrix(random));

    std::vector<Influence<Bones>> influences(kVertexCount);
    std::vector<int32_t> singleBones;
    std::vector<Matrix4x4f> blended;
    for (auto& influence : influences) {
        for (int i = 0; i < Bones; ++i) {
            influence.weights[i] = Bones == 1 ? 1 : random.GetFloat();
            influence.bones[i] = random.RangeInt(0, kBoneCount);
        }
        singleBones.push_back(influence.bones[0]);
        Matrix4x4f& sum = blended.emplace_back();
        for (int element = 0; element < 16; ++element) {
            sum.m[element] = influence.weights[0] * bones[influence.bones[0]].m[element];
            for (int i = 1; i < Bones; ++i)
                sum.m[element] += influence.weights[i] * bones[influence.bones[i]].m[element];
        }
    }
    const void* records = Bones == 1 ? static_cast<const void*>(singleBones.data()) : influences.data();

    for (const VertexLayout layout : AllLayouts()) {
        SCOPED_TRACE(testing::Message() << Bones << " bones, directions " << layout.directions << ", extra words "
                                        << layout.extraWords);
        const size_t floats = layout.GetSize() / sizeof(float);
        const std::vector<float> source = RandomFloats(random, floats * kVertexCount);
        std::vector<float> expected;
        for (size_t i = 0; i < kVertexCount; ++i) {
            const float* vertex = &source[i * floats];
            const float* extraWords = vertex + (layout.directions == VertexLayout::kNone ? 3 : 6);
            AppendVertex(expected, layout, blended[i], vertex, extraWords, extraWords + layout.extraWords);
        }
        std::vector<float> destination(expected.size());
        SkinVertices(layout, Bones, bones.data(), records, source.data(), destination.data(), kVertexCount);
        ExpectSameBits(destination, expected);
    }
}

} // namespace

TEST(VertexKernels, SkinningGivesTheBitsOfThePlainSum) {
    TestSkinning<1>();
    TestSkinning<2>();
    TestSkinning<4>();
}

TEST(VertexKernels, TransformGathersPartsOfAWiderVertex) {
    RandomGenerator random(1);
    const Matrix4x4f matrix = AnyMatrix(random);
    constexpr size_t kStride = 19; // floats; the parts stand in another order than in the result
    std::vector<float> source = RandomFloats(random, kStride * kVertexCount);
    source[10] = std::bit_cast<float>(0xFF81FF00); // a colour that is no number
    const float *tangents = &source[2], *positions = &source[13], *extraWords = &source[8];

    for (const VertexLayout layout : AllLayouts()) {
        SCOPED_TRACE(testing::Message() << "directions " << layout.directions << ", extra words " << layout.extraWords);
        std::vector<float> expected;
        for (size_t i = 0; i < kVertexCount * kStride; i += kStride)
            AppendVertex(expected, layout, matrix, positions + i, extraWords + i, tangents + i);

        const StridedVertices parts = {.positions = positions,
                                       .extraWords = layout.extraWords > 0 ? extraWords : nullptr,
                                       .tangents =
                                           layout.directions == VertexLayout::kNormalAndTangent ? tangents : nullptr,
                                       .stride = kStride * sizeof(float)};
        std::vector<float> destination(expected.size());
        TransformVertices(layout, matrix, parts, destination.data(), kVertexCount);
        ExpectSameBits(destination, expected);
    }
}
