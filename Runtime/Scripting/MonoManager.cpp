#include "Runtime/Scripting/MonoManager.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

template <class TransferFunction> void MonoManager::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(MonoManager)

} // namespace Nuvak
