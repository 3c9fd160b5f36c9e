// Draws what a camera sees. Every pass of every material of every visible renderer is one draw, and all draws are
// sorted once, first by their render queue. Within an opaque queue those of one material and pass stand together,
// nearer ones first; within a transparent queue the farthest comes first. The sky goes between the two kinds.
//
// Walking that order, the device is told only what differs from the draw before, and draws that differ in nothing are
// batched. All arrays keep their memory from frame to frame.
#pragma once

#include "Runtime/Camera/VertexLights.h"
#include "Runtime/Meshes/BatchRenderer.h"
#include "Runtime/Shaders/Material.h"

#include <span>
#include <vector>

namespace Nuvak {

class Camera;

inline constexpr int kFirstTransparentQueue = 2501;

class RenderLoop {
public:
    /// The device has the camera's target and matrices, and is cleared. `skybox` is null for none.
    void Run(const Camera& camera, std::span<Renderer* const> visible, Material* skybox);

private:
    /// What draws must share to need no change of the pass between them.
    struct PassSetup {
        Material* material = nullptr;
        const Lumora::Pass* pass = nullptr;
        int lightmapIndex = -1;
        Vector4f lightmapTilingOffset = {};

        bool operator==(const PassSetup&) const = default;
    };

    struct Draw {
        PassSetup setup;
        LightSet lights;
        Renderer* renderer;
        int subsetIndex;
        bool isAlone; // a batch rounds differently, and the passes of an object have to meet at the same depth
    };

    /// The rules of the order as one long number, which ends in the draw's index.
    struct SortKey {
        uint64_t high, middle, low;

        auto operator<=>(const SortKey&) const = default;
    };

    void AddDraws(Renderer& renderer, float distance);
    void DrawQueues(const Camera& camera, int firstQueue, int endQueue);
    void DrawObjects(std::span<const SortKey> keys);

    std::vector<Draw> m_Draws;
    std::vector<SortKey> m_Order;
    VertexLights m_Lights;
    BatchRenderer m_Batch;
};

/// The material that draws in a slot of a renderer: the default one where it has none.
Material& GetMaterialToDraw(const Renderer& renderer, int index);

} // namespace Nuvak
