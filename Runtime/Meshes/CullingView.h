#pragma once

#include "Runtime/Math/Plane.h"
#include "Runtime/Meshes/PVSData.h"

#include <bit>

namespace Nuvak {

/// What one camera can see, as boxes are tested against it.
class CullingView {
public:
    /// For each layer, how far behind the far plane its objects are culled: negative for those that go earlier.
    using FarOffsets = std::array<float, 32>;

    CullingView(const Vector3f& position, const Matrix4x4f& worldToClip, uint32_t cullingMask,
                const FarOffsets& farOffsets)
        : m_Position(position), m_Frustum(ExtractProjectionPlanes(worldToClip)), m_Far(m_Frustum.back().d),
          m_CullingMask(cullingMask), m_FarOffsets(farOffsets) {}

    /// From here on the level's visibility data count too. The camera's cell, or -1 where the data say nothing.
    int UsePVS(const PVSData& pvs) {
        m_PVS = &pvs;
        return m_Cell = pvs.GetCell(m_Position);
    }

    /// By layer and frustum alone. `layerMask` has one bit at most.
    bool Contains(const AABB& box, uint32_t layerMask) const {
        if (!(layerMask & m_CullingMask)) return false;
        m_Frustum.back().d = m_Far + m_FarOffsets[static_cast<size_t>(std::countr_zero(layerMask))];
        return AABBInsideFrustum(box, m_Frustum);
    }
    /// For what moves: it isn't behind the level's walls either.
    bool Sees(const AABB& box, uint32_t layerMask) const {
        return Contains(box, layerMask) && (m_Cell < 0 || m_PVS->IsBoxVisible(m_Cell, box));
    }

private:
    Vector3f m_Position;
    mutable Frustum m_Frustum; // has the far plane of the layer that was tested last
    float m_Far;
    uint32_t m_CullingMask;
    FarOffsets m_FarOffsets;
    const PVSData* m_PVS = nullptr;
    int m_Cell = -1;
};

} // namespace Nuvak
