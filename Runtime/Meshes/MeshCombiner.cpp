#include "Runtime/Meshes/MeshCombiner.h"

#include "Runtime/Math/Matrix3x3f.h"
#include "Runtime/Meshes/Mesh.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

namespace {

using Inputs = std::span<const CombineInstance>;

bool IsStrip(const CombineInstance& input) { return input.mesh->GetSubMesh(input.subMeshIndex).range.isTriStrip; }

bool CheckInputs(Inputs inputs, const Mesh& output) {
    const auto fail = [](const std::string& message) {
        ReportMessage(message);
        return false;
    };
    bool areStrips = true;
    for (const CombineInstance& input : inputs) {
        if (input.mesh == &output) return fail("Output mesh can't be the same as one of the input meshes!");
        if (input.subMeshIndex < 0 || input.subMeshIndex >= input.mesh->GetSubMeshCount())
            return fail(areStrips ? FormatString("Submesh index out of range: %d!", input.subMeshIndex)
                                  : "Submesh index out of range!");
        areStrips &= IsStrip(input);
    }
    return true;
}

size_t CountVertices(Inputs inputs) {
    size_t count = 0;
    for (const CombineInstance& input : inputs) count += input.mesh->GetVertices().size();
    return count;
}

/// One channel of all inputs in a row; empty when none has it. `adapt` gets the copied values of each that has.
template <class T> std::vector<T> JoinChannel(Inputs inputs, const std::vector<T>& (Mesh::*channel)() const,
                                              const T& filling, auto adapt) {
    if (std::ranges::all_of(inputs, [&](const auto& input) { return (input.mesh->*channel)().empty(); })) return {};
    std::vector<T> joined(CountVertices(inputs), filling);
    auto next = joined.begin();
    for (const CombineInstance& input : inputs) {
        const std::vector<T>& values = (input.mesh->*channel)();
        if (!values.empty()) adapt(std::span(next, std::ranges::copy(values, next).out), input);
        next += input.mesh->GetVertexCount();
    }
    return joined;
}

template <class T>
std::vector<T> JoinChannel(Inputs inputs, const std::vector<T>& (Mesh::*channel)() const, const T& filling) {
    return JoinChannel(inputs, channel, filling, [](std::span<T>, const CombineInstance&) {});
}

void MovePoints(std::span<Vector3f> points, const CombineInstance& input) {
    for (Vector3f& point : points) point = TransformPoint3x4(input.transform, point);
}

/// Of normals or tangents, without the scale.
template <class T> void TurnDirections(std::span<T> directions, const CombineInstance& input) {
    const auto getAxis = [&](int axis) { return NormalizeSafe(input.transform.GetColumn(axis)); };
    const Matrix3x3f turn = Matrix3x3f::FromColumns(getAxis(0), getAxis(1), getAxis(2));
    for (T& direction : directions) {
        const Vector3f turned = turn * Vector3f{direction.x, direction.y, direction.z};
        direction.x = turned.x, direction.y = turned.y, direction.z = turned.z;
    }
}

void JoinSkins(Inputs inputs, Mesh& output) {
    std::vector<Matrix4x4f> bindPoses;
    const auto appendBones = [&](std::span<BoneInfluence> influences, const CombineInstance& input) {
        for (BoneInfluence& influence : influences)
            for (int& bone : influence.boneIndex) bone += static_cast<int>(bindPoses.size());
        bindPoses.insert(bindPoses.end(), input.mesh->GetBindPoses().begin(), input.mesh->GetBindPoses().end());
    };
    const std::vector<BoneInfluence> skin = JoinChannel(inputs, &Mesh::GetBoneWeights, {}, appendBones);
    if (!bindPoses.empty()) output.SetBoneWeights(skin);
    output.SetBindPoses(bindPoses);
}

/// Triangles without area lead over, and one more where the next strip would otherwise start inside out.
void JoinStrips(std::vector<uint32_t>& strip, uint32_t nextIndex) {
    if (strip.empty()) return;
    strip.push_back(strip.back());
    strip.resize(strip.size() + (strip.size() % 2 ? 1 : 2), nextIndex);
}

void JoinIndices(Inputs inputs, Mesh& output, bool merges) {
    const bool areStrips = std::ranges::all_of(inputs, IsStrip);
    const int flags = areStrips && !inputs.empty() ? Mesh::kIsStrip : 0;
    output.SetSubMeshCount(merges ? 1 : static_cast<int>(inputs.size()));
    std::vector<uint32_t> joined, collisionTriangles;
    uint32_t base = 0;
    for (int subMesh = 0; const auto& [mesh, index, transform] : inputs) {
        const std::vector<uint32_t> own = areStrips ? mesh->GetTriangleStrip(index) : mesh->GetSubMeshTriangles(index);
        if (areStrips && !own.empty()) JoinStrips(joined, base + own.front());
        for (const uint32_t vertex : own) joined.push_back(base + vertex);
        for (const uint32_t vertex : mesh->GetCollisionTriangles()) collisionTriangles.push_back(base + vertex);
        base += static_cast<uint32_t>(mesh->GetVertexCount());
        if (!merges) output.SetIndices(std::exchange(joined, {}), subMesh++, flags);
    }
    if (merges) output.SetIndices(joined, 0, flags);
    output.SetCollisionTriangles(collisionTriangles);
}

} // namespace

bool CombineMeshes(std::span<const CombineInstance> instances, Mesh& output, bool mergeSubMeshes, bool useMatrices) {
    std::vector<CombineInstance> inputs;
    for (const auto& [mesh, subMeshIndex, transform] : instances)
        if (mesh) inputs.push_back({mesh, subMeshIndex, useMatrices ? transform : Matrix4x4f()});
    if (!CheckInputs(inputs, output) || !Mesh::CheckVertexCount(CountVertices(inputs))) return false;

    output.Clear();
    output.SetVertices(JoinChannel(inputs, &Mesh::GetVertices, {}, MovePoints));
    output.SetNormals(JoinChannel(inputs, &Mesh::GetNormals, Vector3f::kUp, TurnDirections<Vector3f>));
    output.SetTangents(JoinChannel(inputs, &Mesh::GetTangents, {1, 0, 0, 1}, TurnDirections<Vector4f>));
    output.SetUv(JoinChannel(inputs, &Mesh::GetUv, {}));
    output.SetUv1(JoinChannel(inputs, &Mesh::GetUv1, {}));
    output.SetColors32(JoinChannel(inputs, &Mesh::GetColors, {255, 255, 255, 255}));
    JoinSkins(inputs, output);
    JoinIndices(inputs, output, mergeSubMeshes);
    output.RecalculateBounds();
    return true;
}

} // namespace Nuvak
