#include "Runtime/GUI/GUILayer.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Camera/CameraUtility.h"
#include "Runtime/GUI/GUIElement.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>

namespace Nuvak {

void GUILayer::RegisterWithManagers() {
    if (Camera* const camera = GetComponent<Camera>()) camera->AddOverlay(m_Node);
}

void GUILayer::RenderOverlay(Camera& camera) {
    m_Elements.clear();
    for (GUIElement& element : GUIElement::GetRegistry())
        if (camera.GetCullingMask() >> element.GetGameObject()->GetLayer() & 1) m_Elements.push_back(&element);
    if (m_Elements.empty()) return;

    std::ranges::sort(m_Elements, {}, [](const GUIElement* element) {
        return std::pair(element->GetComponent<Transform>()->GetLocalPosition().z, element->GetInstanceID());
    });
    const DeviceMatrixScope matrices;
    for (GUIElement* element : m_Elements) {
        const ReportOwner owner(element);
        element->Render(camera.GetPixelRect());
    }
}

template <class TransferFunction> void GUILayer::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(GUILayer)

} // namespace Nuvak
