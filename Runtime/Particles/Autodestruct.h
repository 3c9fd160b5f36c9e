#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Scripting/CloneObject.h"

namespace Nuvak {

/// Whether an effect takes its game object with it when it is over, and whether it has begun.
class Autodestruct {
public:
    bool IsOn() const { return m_IsOn; }
    bool IsOnAndHasBegun() const { return m_IsOn && m_HasBegun; }
    void Begin() { m_HasBegun = m_IsOn; }

    /// At the next chance, before all other delayed calls.
    static void DestroySoon(GameObject& gameObject) { ScheduleDestroy(gameObject, -100); }

    /// Stored as one flag.
    void TransferAs(auto& transfer, const char* name) { transfer.Transfer(m_IsOn, name); }

private:
    bool m_IsOn = false;
    bool m_HasBegun = false;
};

} // namespace Nuvak
