#include "Game/Playground/Ragdoll.h"

#include "NuvakEngine/Physics.h"
#include "Runtime/Scripting/ImplementScript.h"

Ref<Ragdoll> Ragdoll::Of(Component& part) {
    for (Transform* above = &GetTransform(part); above; above = above->GetParent())
        if (Ref<Ragdoll> ragdoll = GetComponent<Ragdoll>(above)) return ragdoll;
    return nullptr;
}

void Ragdoll::LateUpdate() {
    if (m_CanBreak != m_IsPulledHard)
        for (CharacterJoint* joint : GetComponentsInChildren<CharacterJoint>(this))
            joint->SetBreakForce(m_IsPulledHard ? BreakForce : kInfinity);
    m_CanBreak = std::exchange(m_IsPulledHard, false);
}

template <class TransferFunction> void Ragdoll::Transfer(TransferFunction& transfer) {
    transfer.Transfer(HardPull, "HardPull");
    transfer.Transfer(BreakForce, "BreakForce");
}

IMPLEMENT_SCRIPT(Ragdoll)
