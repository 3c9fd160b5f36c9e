#include "Runtime/Meshes/OcclusionArea.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

template <class TransferFunction> void OcclusionArea::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_Size, "m_Size");
    transfer.Transfer(m_Center, "m_Center");
    transfer.Transfer(m_IsViewVolume, "m_IsViewVolume");
    transfer.Transfer(m_IsTargetVolume, "m_IsTargetVolume");
    transfer.Align();
    transfer.Transfer(m_TargetResolution, "m_TargetResolution");
}

IMPLEMENT_CLASS(OcclusionArea)

} // namespace Nuvak
