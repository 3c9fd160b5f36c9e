#include "Runtime/BaseClasses/Behaviour.h"

#include "Runtime/BaseClasses/ImplementClass.h"

#include <algorithm>

namespace Nuvak {

void Behaviour::SetEnabled(bool enabled) {
    m_Enabled = enabled;
    m_SuspensionCount = 0;
    RefreshRegistration(IsActive());
}

void Behaviour::SetSuspended(bool suspended) {
    m_SuspensionCount = std::max(m_SuspensionCount + (suspended ? 1 : -1), 0);
    RefreshRegistration(IsActive());
}

void Behaviour::Awake(AwakeMode mode) {
    Super::Awake(mode);
    RefreshRegistration(IsActive());
}

void Behaviour::Deactivate(DeactivateMode mode) {
    Super::Deactivate(mode);
    RefreshRegistration(false);
}

void Behaviour::RefreshRegistration(bool isActive) {
    const bool shouldBeRegistered = isActive && GetEnabled();
    if (shouldBeRegistered == m_IsRegistered) return;
    m_IsRegistered = shouldBeRegistered;
    if (shouldBeRegistered)
        RegisterWithManagers();
    else
        UnregisterFromManagers();
}

template <class TransferFunction> void Behaviour::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Enabled, "m_Enabled");
    transfer.Align();
}

IMPLEMENT_CLASS(Behaviour)

void BehaviourManager::Update() {
    const KeepDeletedObjects keep;
    m_Members.Walk([](const Member& member) { member.call(member.receiver); });
}

static BehaviourManager& GetManagerOfUpdate(int update) {
    static auto* managers = new BehaviourManager[4]; // outlive every behaviour with static storage
    return managers[update];
}

BehaviourManager& GetFixedBehaviourManager() { return GetManagerOfUpdate(0); }
BehaviourManager& GetBehaviourManager() { return GetManagerOfUpdate(1); }
BehaviourManager& GetLateBehaviourManager() { return GetManagerOfUpdate(2); }
BehaviourManager& GetUpdateManager() { return GetManagerOfUpdate(3); }

} // namespace Nuvak
