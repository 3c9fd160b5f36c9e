// Source files of engine classes include this for IMPLEMENT_CLASS, which instantiates the class's Transfer function for
// every transfer kind.
#pragma once

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Serialize/PPtrVisitTransfer.h"
#include "Runtime/Serialize/TypeTree.h"

namespace Nuvak {

#define IMPLEMENT_CLASS(ClassName)                                                                                     \
    template void ClassName::Transfer(TypeTreeBuildTransfer&);                                                         \
    template void ClassName::Transfer(BinaryWriteTransfer&);                                                           \
    template void ClassName::Transfer(BinaryReadTransfer&);                                                            \
    template void ClassName::Transfer(PPtrVisitTransfer&);                                                             \
    void ClassName::VirtualTransfer(TypeTreeBuildTransfer& transfer) { Transfer(transfer); }                           \
    void ClassName::VirtualTransfer(BinaryWriteTransfer& transfer) { Transfer(transfer); }                             \
    void ClassName::VirtualTransfer(BinaryReadTransfer& transfer) { Transfer(transfer); }                              \
    void ClassName::VirtualTransfer(PPtrVisitTransfer& transfer) { Transfer(transfer); }

} // namespace Nuvak
