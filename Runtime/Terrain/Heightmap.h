#pragma once

#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Dynamics/PhysicMaterial.h"
#include "Runtime/Utilities/IntrusiveList.h"

#include <optional>

namespace Nuvak {

class Collider;

/// The heights of a terrain, and the one height field that all its colliders share.
class Heightmap {
public:
    Vector3f GetSize() const;
    PhysicMaterial* GetDefaultPhysicMaterial() const { return m_DefaultPhysicMaterial; }

    /// Made on first use. Null for a terrain without samples, or with a size that there can't be.
    std::shared_ptr<const CollisionMesh> GetHeightField();
    /// Until the node leaves the list, its collider follows the changes of the heights.
    void AddCollider(ListNode<Collider>& collider) { m_Colliders.push_back(collider); }
    void RecreateShapes();

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_Heights, "m_Heights");
        transfer.Align();
        transfer.Transfer(m_PrecomputedError, "m_PrecomputedError");
        transfer.Transfer(m_MinMaxPatchHeights, "m_MinMaxPatchHeights");
        transfer.Transfer(m_DefaultPhysicMaterial, "m_DefaultPhysicMaterial");
        transfer.Transfer(m_Width, "m_Width");
        transfer.Transfer(m_Height, "m_Height");
        transfer.Transfer(m_Levels, "m_Levels");
        transfer.Transfer(m_Scale, "m_Scale");
        if constexpr (TransferFunction::kIsReading) m_HeightField.reset();
    }

private:
    std::shared_ptr<const CollisionMesh> BuildHeightField() const;

    std::vector<int16_t> m_Heights; // z runs fastest
    std::vector<float> m_PrecomputedError, m_MinMaxPatchHeights;
    PPtr<PhysicMaterial> m_DefaultPhysicMaterial;
    int m_Width = 0, m_Height = 0; // samples along x and z
    int m_Levels = 0;
    Vector3f m_Scale = Vector3f::kOne; // from sample to sample in x and z, the full height in y

    std::optional<std::shared_ptr<const CollisionMesh>> m_HeightField; // none until it was tried
    List<Collider> m_Colliders;
};

} // namespace Nuvak
