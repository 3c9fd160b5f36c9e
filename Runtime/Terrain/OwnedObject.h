#pragma once

#include "Runtime/BaseClasses/Object.h"

#include <utility>

namespace Nuvak {

/// An object that is made at run time for one owner, hidden from the level loader, and deleted with the owner.
template <class T> class OwnedObject {
public:
    OwnedObject() = default;
    explicit OwnedObject(T* object) : m_InstanceID(object->GetInstanceID()) { object->SetHideFlags(kHideAndDontSave); }
    OwnedObject(OwnedObject&& other) noexcept : m_InstanceID(std::exchange(other.m_InstanceID, 0)) {}
    OwnedObject& operator=(OwnedObject other) noexcept {
        std::swap(m_InstanceID, other.m_InstanceID);
        return *this;
    }
    ~OwnedObject() {
        if (T* object = Get()) Object::DeleteObject(object);
    }

    /// Null too when somebody else has destroyed it.
    T* Get() const { return m_InstanceID ? static_cast<T*>(Object::LookUpInstanceID(m_InstanceID)) : nullptr; }

private:
    int m_InstanceID = 0;
};

} // namespace Nuvak
