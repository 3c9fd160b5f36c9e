#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Math/Rectf.h"
#include "Runtime/Serialize/FieldKinds.h"
#include "Runtime/Utilities/IntrusiveList.h"

namespace Nuvak {

/// Something flat that cameras with a GUILayer draw over their picture. Its transform's position counts from (0, 0) at
/// the bottom left of that picture to (1, 1) at its top right.
class GUIElement : public Behaviour {
    DECLARE_CLASS(GUIElement, Behaviour)
public:
    /// Those that are enabled and active.
    static List<GUIElement>& GetRegistry();

    virtual void Render(const Rectf& cameraRect) = 0;
    /// In pixels from the bottom left of the camera's rectangle.
    virtual Rectf GetScreenRect(const Rectf& cameraRect) const = 0;

protected:
    /// Files mark the fields that say what an element shows. The player makes nothing of it.
    static constexpr auto kMainField = TransferFlags(0x800);

    void RegisterWithManagers() override { GetRegistry().push_back(m_Node); }
    void UnregisterFromManagers() override { m_Node.RemoveFromList(); }

private:
    ListNode<GUIElement> m_Node{*this};
};

} // namespace Nuvak
