// Moving the root of a chain of transforms and reading the leaf's world position, against the matrix products that a
// hand-written hierarchy needs for it.
//
// Moving is one store, since nobody below listens or keeps a matrix; reading is one quaternion turn for each father.
// Many hierarchies add only the wait for memory: the way up leads from pointer to pointer through whole transforms,
// where the bare way has its matrices in a row.

#include "Benchmarks/Pairs.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/Transform.h"

#include <memory>
#include <string>
#include <vector>

using namespace Nuvak;

namespace {

struct Chain {
    Transform* root = nullptr;
    Transform* leaf = nullptr;
    std::vector<Matrix4x4f> matrices; // the same chain for the bare way

    explicit Chain(int depth) {
        for (int i = 0; i < depth; ++i) {
            Transform* transform = CreateGameObjectWithComponents("Link").GetComponent<Transform>();
            transform->SetParent(leaf, false);
            transform->SetLocalTRS({1, 2, 3}, EulerToQuaternion({0.1f, 0.2f, 0.3f}), Vector3f::kOne);
            leaf = transform;
            if (!root) root = transform;
            matrices.push_back(Matrix4x4f().SetTR(transform->GetLocalPosition(), transform->GetLocalRotation()));
        }
    }
    ~Chain() { DestroyObjectImmediate(root->GetGameObject()); }
    Chain(const Chain&) = delete;
};

void CompareChains(int depth, int count) {
    std::vector<std::unique_ptr<Chain>> chains;
    for (int i = 0; i < count; ++i) chains.push_back(std::make_unique<Chain>(depth));
    const int rounds = 2'000'000 / depth / count;

    const auto moveTransforms = [&] {
        for (int round = 0; round < rounds; ++round)
            for (const auto& chain : chains) {
                chain->root->SetLocalPosition({static_cast<float>(round), 0, 0});
                KeepResult(chain->leaf->GetPosition());
            }
    };
    const auto multiplyMatrices = [&] {
        for (int round = 0; round < rounds; ++round)
            for (const auto& chain : chains) {
                chain->matrices[0].SetPosition({static_cast<float>(round), 0, 0});
                Matrix4x4f world = chain->matrices[0];
                for (size_t i = 1; i < chain->matrices.size(); ++i) world *= chain->matrices[i];
                KeepResult(world.GetTranslation());
            }
    };
    ComparePairs(std::to_string(count) + (count == 1 ? " hierarchy, " : " hierarchies, ") + std::to_string(depth) +
                     " deep: move the root, read the leaf",
                 2, 21, moveTransforms, multiplyMatrices);
}

} // namespace

void BenchmarkTransforms() {
    for (const int depth : {1, 5, 40}) CompareChains(depth, 1);
    for (const int depth : {1, 5, 40}) CompareChains(depth, 200);
    ReportFigure("  the last of them walk through transforms of", 200 * 40 * sizeof(Transform) / 1024.0, "KB");
    ReportFigure("  and the bare way through matrices of", 200 * 40 * sizeof(Matrix4x4f) / 1024.0, "KB");
}
