#include "Runtime/Loading/PreloadData.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

template <class TransferFunction> void PreloadData::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Assets, "m_Assets");
}

IMPLEMENT_CLASS(PreloadData)

} // namespace Nuvak
