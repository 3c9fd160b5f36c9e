// Pointers between objects that survive being stored. Both kinds load their target from its file on first use, and both
// answer null for a target that is gone or of another class.
#pragma once

#include "Runtime/BaseClasses/Checked.h"
#include "Runtime/BaseClasses/Object.h"

#include <cstdint>

namespace Nuvak {

/// A pointer by instance ID: safe to follow at any time.
template <class T> class PPtr {
public:
    PPtr() = default;
    PPtr(const T* object) : m_InstanceID(object ? object->GetInstanceID() : 0) {}
    template <class U> PPtr(Checked<U> object) : PPtr(object.Get()) {}

    T* Get() const { return DynamicCast<T>(FindOrLoadObject(m_InstanceID)); }
    operator T*() const { return Get(); }
    T* operator->() const { return Get(); }

    int GetInstanceID() const { return m_InstanceID; }
    void SetInstanceID(int instanceID) { m_InstanceID = instanceID; }
    static std::string_view GetTargetClassName() { return GetClassTableEntry(T::kClassID).name; }

    bool operator==(const PPtr&) const = default;

private:
    int m_InstanceID = 0;
};

/// A pointer that becomes the target's plain address on first use. For objects that belong to each other, such as a
/// game object and its components, whose destruction clears or outlives these pointers.
template <class T> class LazyObjectPtr {
public:
    LazyObjectPtr() = default;
    LazyObjectPtr(T* object) : m_Word(reinterpret_cast<uintptr_t>(object)) {}

    T* Get() const {
        if (m_Word & 1) [[unlikely]]
            m_Word = reinterpret_cast<uintptr_t>(DynamicCast<T>(FindOrLoadObject(GetUnresolvedID())));
        return reinterpret_cast<T*>(m_Word);
    }
    operator T*() const { return Get(); }
    T* operator->() const { return Get(); }

    int GetInstanceID() const {
        if (m_Word & 1) return GetUnresolvedID();
        return m_Word ? reinterpret_cast<T*>(m_Word)->GetInstanceID() : 0;
    }
    void SetInstanceID(int instanceID) { m_Word = instanceID ? static_cast<uint32_t>(instanceID) | 1u : 0; }
    static std::string_view GetTargetClassName() { return GetClassTableEntry(T::kClassID).name; }

private:
    int GetUnresolvedID() const { return static_cast<int>(static_cast<uint32_t>(m_Word) & ~1u); }

    mutable uintptr_t m_Word = 0; // an address, or an instance ID with bit 0 set: IDs and addresses are even
};

} // namespace Nuvak
