#pragma once

#include "Runtime/Camera/Camera.h"

namespace Nuvak {

class GUIElement;

/// Makes the camera beside it draw the GUI elements of the layers that it sees, those of greater local z over the
/// others.
class GUILayer : public Behaviour, private CameraOverlay {
    DECLARE_CLASS(GUILayer, Behaviour)
protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override { m_Node.RemoveFromList(); }

private:
    void RenderOverlay(Camera& camera) override;

    ListNode<CameraOverlay> m_Node{*this};
    std::vector<GUIElement*> m_Elements; // only its memory is kept
};

} // namespace Nuvak
