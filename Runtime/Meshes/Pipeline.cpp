#include "Runtime/Meshes/Pipeline.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

template <class TransferFunction> void Pipeline::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(Pipeline)

} // namespace Nuvak
