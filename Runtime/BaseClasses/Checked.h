#pragma once

#include "Runtime/BaseClasses/ScriptException.h"

#include <concepts>

namespace Nuvak {

/// What a getter answers with when scripts call it and there may be nothing: a plain pointer, except that following
/// null ends the script's message with an error instead of the game. It is for the moment; scripts keep objects in a
/// `Ref`.
///
///     GetTransform().GetParent()->GetName();        // on a root: an error in the log
///     if (Transform* parent = transform.GetParent()) ...
template <class T> class Checked {
public:
    Checked() = default;
    template <std::convertible_to<T*> Pointer> Checked(const Pointer& pointer) : m_Object(pointer) {}

    T* Get() const { return m_Object; }
    operator T*() const { return m_Object; }

    T& operator*() const { return *operator->(); }
    T* operator->() const {
        if (!m_Object) [[unlikely]]
            ThrowNullReference();
        return m_Object;
    }

private:
    T* m_Object = nullptr;
};

} // namespace Nuvak
