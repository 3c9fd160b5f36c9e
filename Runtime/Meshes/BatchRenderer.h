// Draws mesh renderers that follow each other with the same device state in as few calls as it can. Parts of one
// combined mesh only need their indices joined: a static batch. Small meshes of their own are moved into the space of
// the world and copied into one buffer: a dynamic batch. Everything else is drawn by itself, and the order is kept.
#pragma once

#include "Runtime/GfxDevice/VertexChannelBindings.h"

#include <vector>

namespace Nuvak {

class Mesh;
class Renderer;
class VBO;
struct VisibilityNode;

class BatchRenderer {
public:
    /// Draws a subset of a visible renderer with the pass that is set, now or with the next Flush.
    void Add(Renderer& renderer, int subsetIndex, const VertexChannelBindings& channels);
    /// Before the device's state changes.
    void Flush();

private:
    struct BatchInstance {
        const VisibilityNode* node;
        Mesh* mesh;
        VBO* buffer;
        const IndexRange* range;
        int staticBatchKey;
    };

    bool IsBatchable(const BatchInstance& instance) const;
    bool FitsBatch(const BatchInstance& instance) const;
    void DrawAlone(const BatchInstance& instance) const;
    void DrawStaticBatch();
    void DrawDynamicBatch() const;

    const VertexChannelBindings* m_Channels = nullptr;
    std::vector<BatchInstance> m_Batch;
    IndexRange m_Total;              // the counts of the batch, with room for the indices that join strips
    std::vector<uint16_t> m_Indices; // of a static batch
};

} // namespace Nuvak
