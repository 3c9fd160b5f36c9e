#pragma once

#include "Runtime/Serialize/FieldKinds.h"

namespace Nuvak {

/// Sees the instance ID of every pointer that a PPtrVisitTransfer finds.
class GenerateIDFunctor {
public:
    virtual ~GenerateIDFunctor() = default;
    /// `flags` are those of the field and of all fields around it. The answer replaces the ID when the visit writes
    /// back.
    virtual int GenerateInstanceID(int instanceID, uint32_t flags) = 0;
};

/// Hands every pointer between objects to a functor and passes over plain values.
class PPtrVisitTransfer {
public:
    static constexpr bool kIsReading = false;

    PPtrVisitTransfer(GenerateIDFunctor& functor, bool writeBack) : m_Functor(functor), m_WriteBack(writeBack) {}

    template <class T> void Transfer(T& value, const char* /*name*/, uint32_t flags = kNoTransferFlags) {
        if constexpr (HoldsPointers<T>()) {
            const uint32_t outerFlags = m_Flags;
            m_Flags |= flags;
            Visit(value);
            m_Flags = outerFlags;
        }
    }

    void Align() {}
    void SetVersion(int) {}

private:
    template <class T> static constexpr bool HoldsPointers() {
        if constexpr (PointerField<T>) return true;
        if constexpr (kStoredAsInMemory<T> || BasicField<T> || std::same_as<T, std::string>) return false;
        if constexpr (ArrayField<T>) return HoldsPointers<typename T::value_type>();
        return true; // a composite: its own Transfer tells
    }

    template <class T> void Visit(T& value) {
        if constexpr (PointerField<T>) {
            const int newID = m_Functor.GenerateInstanceID(value.GetInstanceID(), m_Flags);
            if (m_WriteBack) value.SetInstanceID(newID);
        } else if constexpr (ArrayField<T>) {
            for (auto& element : value) Visit(element);
        } else if constexpr (MapField<T>) {
            static_assert(!PointerField<typename T::key_type>, "a visit can't rewrite the keys of a map");
            for (auto& [key, mapped] : value) Transfer(mapped, "second");
        } else if constexpr (PairField<T>) {
            Transfer(value.first, "first");
            Transfer(value.second, "second");
        } else
            value.Transfer(*this);
    }

    GenerateIDFunctor& m_Functor;
    uint32_t m_Flags = kNoTransferFlags;
    bool m_WriteBack;
};

} // namespace Nuvak
