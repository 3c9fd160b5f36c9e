#include "Runtime/Terrain/Tree.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

template <class TransferFunction> void Tree::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(Tree)

} // namespace Nuvak
