#include "Runtime/Meshes/BatchRenderer.h"

#include "Runtime/GfxDevice/BatchCopy.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Meshes/MeshRenderer.h"
#include "Runtime/Settings/BuildSettings.h"

#include <bit>

namespace Nuvak {

namespace {

constexpr int kJoiningIndices = 3;
constexpr int kMaxStaticIndices = 12288;
constexpr int kMaxDynamicIndices = 32000;
/// Vertices times channels. Beyond it, moving an object's vertices takes longer than a call of its own.
constexpr int kMaxDynamicValues = 900;

} // namespace

void BatchRenderer::Add(Renderer& renderer, int subsetIndex, const VertexChannelBindings& channels) {
    if (&channels != m_Channels) Flush();
    m_Channels = &channels;

    const GfxDevice& device = GetGfxDevice();
    const VisibilityNode& node = renderer.GetVisibilityNode();
    if (renderer.GetClassID() != MeshRenderer::kClassID || device.IsPositionRequiredForTexGen() ||
        device.IsNormalRequiredForTexGen()) {
        Flush();
        SetupObjectMatrix(node.worldMatrix, node.transformType);
        renderer.Render(subsetIndex, channels);
        return;
    }

    Mesh* mesh = static_cast<MeshRenderer&>(renderer).GetMeshToDraw();
    VBO* buffer = mesh ? mesh->GetVertexBuffer(channels.GetChannelMask()) : nullptr;
    if (!buffer) return;
    const IndexRange& range = GetSubMeshOfSubset(*mesh, subsetIndex).range;
    const BatchInstance instance = {&node, mesh, buffer, &range, renderer.GetStaticBatchKey()};
    if (!IsBatchable(instance)) {
        Flush();
        DrawAlone(instance);
        return;
    }
    if (!m_Batch.empty() && !FitsBatch(instance)) Flush();
    m_Batch.push_back(instance);
    m_Total.isTriStrip = range.isTriStrip;
    m_Total.indexCount += range.indexCount + kJoiningIndices;
    m_Total.triangleCount += range.triangleCount;
    m_Total.vertexCount += range.vertexCount;
}

bool BatchRenderer::IsBatchable(const BatchInstance& instance) const {
    if (instance.staticBatchKey != 0) return true;
    const uint32_t wanted = m_Channels->GetChannelMask();
    return instance.range->vertexCount * std::popcount(wanted) <= kMaxDynamicValues &&
           (wanted & ~instance.buffer->GetChannelMask()) == 0 &&
           GetManager<BuildSettings>()->IsDynamicBatchingEnabled();
}

bool BatchRenderer::FitsBatch(const BatchInstance& instance) const {
    const BatchInstance& first = m_Batch.front();
    if (instance.staticBatchKey != first.staticBatchKey || instance.range->isTriStrip != m_Total.isTriStrip ||
        instance.node->transformType != first.node->transformType)
        return false;
    const int indexCount = m_Total.indexCount + instance.range->indexCount + kJoiningIndices;
    if (first.staticBatchKey != 0)
        return indexCount <= kMaxStaticIndices && instance.node->worldMatrix == first.node->worldMatrix;
    return indexCount <= kMaxDynamicIndices &&
           m_Total.vertexCount + instance.range->vertexCount <= Mesh::kMaxVertexCount;
}

void BatchRenderer::Flush() {
    if (m_Batch.empty()) return;
    if (m_Batch.size() == 1) {
        DrawAlone(m_Batch.front());
    } else {
        m_Batch.front().staticBatchKey != 0 ? DrawStaticBatch() : DrawDynamicBatch();
        GetGfxDevice().GetStats().batchedObjects += static_cast<int>(m_Batch.size());
    }
    m_Batch.clear();
    m_Total = {};
}

void BatchRenderer::DrawAlone(const BatchInstance& instance) const {
    SetupObjectMatrix(instance.node->worldMatrix, instance.node->transformType);
    instance.buffer->DrawIndexed(*m_Channels, *instance.range);
}

void BatchRenderer::DrawStaticBatch() {
    const BatchInstance& first = m_Batch.front();
    m_Indices.resize(kMaxStaticIndices);
    IndexRange joined = m_Total;
    joined.indexCount = 0;
    for (const BatchInstance& instance : m_Batch)
        joined.indexCount =
            AppendIndices(m_Indices.data(), joined.indexCount, first.buffer->GetIndices(), *instance.range);
    SetupObjectMatrix(first.node->worldMatrix, first.node->transformType);
    first.buffer->DrawCustomIndexed(*m_Channels, m_Indices.data(), joined);
}

void BatchRenderer::DrawDynamicBatch() const {
    const uint32_t wanted = m_Channels->GetChannelMask();
    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    const VertexChunk chunk = buffer.GetChunk(wanted, m_Total.vertexCount, m_Total.indexCount,
                                              m_Total.isTriStrip ? kChunkIndexedTriangleStrip : kChunkTriangles);
    if (!chunk) {
        for (const BatchInstance& instance : m_Batch) DrawAlone(instance);
        return;
    }
    BatchWriter writer(chunk, wanted);
    for (const BatchInstance& instance : m_Batch)
        writer.AppendVertices(instance.mesh->GetVertexStreams(wanted), *instance.range, instance.node->worldMatrix);
    buffer.ReleaseChunk(writer.GetVertexCount(), writer.GetIndexCount());

    // The normals have grown with their objects, each by another factor.
    int transformType = m_Batch.front().node->transformType;
    if (transformType & ScaleTypeUniform) transformType ^= ScaleTypeUniform | ScaleTypeNonUniform;
    SetupObjectMatrix({}, transformType);
    buffer.DrawChunk(*m_Channels, m_Total.triangleCount);
}

} // namespace Nuvak
