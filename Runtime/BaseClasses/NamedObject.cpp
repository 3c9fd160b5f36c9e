#include "Runtime/BaseClasses/NamedObject.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

template <class TransferFunction> void EditorExtension::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}

template <class TransferFunction> void NamedObject::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Name, "m_Name");
}

IMPLEMENT_CLASS(EditorExtension)
IMPLEMENT_CLASS(NamedObject)

} // namespace Nuvak
