#include "Runtime/GUI/GUIElement.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

List<GUIElement>& GUIElement::GetRegistry() {
    static List<GUIElement> elements;
    return elements;
}

template <class TransferFunction> void GUIElement::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(GUIElement)

} // namespace Nuvak
