// The kernels beside plain loops over the same matrices and vertices, one float at a time.

#include "Benchmarks/Pairs.h"
#include "Runtime/Math/Random.h"
#include "Runtime/Math/VertexKernels.h"
#include "Runtime/Utilities/Text.h"

#include <vector>

using namespace Nuvak;

namespace {

constexpr size_t kVertexCount = 100000;
constexpr size_t kBoneCount = 30;
constexpr double kBar = 1;

struct Vertex {
    Vector3f position, normal;
    float textureCoordinates[2];
};
constexpr VertexLayout kLayout = {VertexLayout::kNormal, 2};
static_assert(sizeof(Vertex) == kLayout.GetSize());

template <int Bones> struct Influence {
    float weights[Bones];
    int bones[Bones];
};

Matrix4x4f RandomMatrix(RandomGenerator& random) {
    Matrix4x4f matrix;
    for (float& element : matrix.m) element = random.Range(-1, 1);
    return matrix;
}

std::vector<Vertex> RandomVertices(RandomGenerator& random) {
    std::vector<Vertex> vertices(kVertexCount);
    for (Vertex& vertex : vertices) vertex = {random.OnUnitSphere(), random.OnUnitSphere(), {0.25f, 0.5f}};
    return vertices;
}

Vertex MovePlainly(const Matrix4x4f& matrix, const Vertex& vertex) {
    return {TransformPoint3x4(matrix, vertex.position),
            TransformDirection3x3(matrix, vertex.normal),
            {vertex.textureCoordinates[0], vertex.textureCoordinates[1]}};
}

void CompareProducts(RandomGenerator& random) {
    constexpr size_t kCount = 10000;
    std::vector<Matrix4x4f> left, right, products(kCount);
    for (size_t i = 0; i < kCount; ++i) {
        left.push_back(RandomMatrix(random));
        right.push_back(RandomMatrix(random));
    }
    const auto kernel = [&] {
        MultiplyMatrixArray4x4(left.data(), right.data(), products.data(), kCount);
        KeepResult(products.data());
    };
    const auto plainLoop = [&] {
        for (size_t i = 0; i < kCount; ++i)
            for (int row = 0; row < 4; ++row)
                for (int column = 0; column < 4; ++column) {
                    float sum = 0;
                    for (int k = 0; k < 4; ++k) sum += left[i](row, k) * right[i](k, column);
                    products[i](row, column) = sum;
                }
        KeepResult(products.data());
    };
    ComparePairs("kernels: multiply 10,000 pairs of matrices", kBar, 51, kernel, plainLoop);
}

void CompareTransform(RandomGenerator& random) {
    const std::vector<Vertex> source = RandomVertices(random);
    std::vector<Vertex> destination(kVertexCount);
    const Matrix4x4f matrix = RandomMatrix(random);
    const StridedVertices parts = {
        .positions = &source[0].position, .extraWords = &source[0].textureCoordinates, .stride = sizeof(Vertex)};
    const auto kernel = [&] {
        TransformVertices(kLayout, matrix, parts, destination.data(), kVertexCount);
        KeepResult(destination.data());
    };
    const auto plainLoop = [&] {
        for (size_t i = 0; i < kVertexCount; ++i) destination[i] = MovePlainly(matrix, source[i]);
        KeepResult(destination.data());
    };
    ComparePairs("kernels: transform 100,000 vertices", kBar, 51, kernel, plainLoop);
}

template <int Bones> void CompareSkinning(RandomGenerator& random) {
    const std::vector<Vertex> source = RandomVertices(random);
    std::vector<Vertex> destination(kVertexCount);
    std::vector<Matrix4x4f> bones;
    for (size_t i = 0; i < kBoneCount; ++i) bones.push_back(RandomMatrix(random));
    std::vector<Influence<Bones>> influences(kVertexCount);
    for (auto& influence : influences)
        for (int i = 0; i < Bones; ++i)
            influence.weights[i] = 1.0f / Bones, influence.bones[i] = random.RangeInt(0, kBoneCount);

    const auto kernel = [&] {
        SkinVertices(kLayout, Bones, bones.data(), influences.data(), source.data(), destination.data(), kVertexCount);
        KeepResult(destination.data());
    };
    const auto plainLoop = [&] {
        for (size_t i = 0; i < kVertexCount; ++i) {
            Matrix4x4f matrix = {.m = {}};
            for (int bone = 0; bone < Bones; ++bone)
                for (int element = 0; element < 16; ++element)
                    matrix.m[element] += bones[influences[i].bones[bone]].m[element] * influences[i].weights[bone];
            destination[i] = MovePlainly(matrix, source[i]);
        }
        KeepResult(destination.data());
    };
    ComparePairs(FormatString("kernels: skin 100,000 vertices by %d bones", Bones), kBar, 51, kernel, plainLoop);
}

} // namespace

void BenchmarkVertexKernels() {
    RandomGenerator random(1);
    CompareProducts(random);
    CompareTransform(random);
    CompareSkinning<2>(random);
    CompareSkinning<4>(random);
}
