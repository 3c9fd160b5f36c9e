#include "Game/Objects/EditableObject.h"
#include "NuvakEngine/Rendering.h"

void EditableObject::Drag() {
    if (!Selected) return;
    m_Dragging = true;
    const Vector3 pointer = Input::GetMousePosition();
    const Vector3 target = Camera::GetMain()->ScreenToWorldPoint({pointer.x, pointer.y, m_ScreenPosition.z});
    GetTransform().SetPosition({target.x - m_GrabOffset.x, target.y - m_GrabOffset.y, 0});
}
