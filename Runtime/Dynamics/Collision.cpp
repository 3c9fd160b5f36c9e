#include "Runtime/Dynamics/Collision.h"

namespace Nuvak {

ContactPoint Collision::GetContact(int index) const {
    if (index < 0 || index >= GetContactCount()) throw IndexOutOfRangeException();
    const ShapeContact& contact = m_Record.points[static_cast<size_t>(index)];
    return {contact.position, m_OwnSide == 0 ? contact.normal : -contact.normal,
            Collider::Of(contact.shapes[m_OwnSide]), Collider::Of(contact.shapes[1 - m_OwnSide])};
}

ScriptArray<ContactPoint> Collision::GetContacts() const {
    ScriptArray<ContactPoint> contacts;
    for (int i = 0; i < GetContactCount(); ++i) contacts.Push(GetContact(i));
    return contacts;
}

} // namespace Nuvak
