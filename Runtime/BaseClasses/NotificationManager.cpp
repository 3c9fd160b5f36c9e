#include "Runtime/BaseClasses/NotificationManager.h"

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

void NotificationManager::AddObserver(Component& component, const void* observer, std::function<void()> callback) {
    component.SetObserved();
    m_Registrations.emplace(component.GetInstanceID(), Registration{observer, std::move(callback)});
}

bool NotificationManager::RemoveObserver(const void* observer) {
    return std::erase_if(m_Registrations, [&](const auto& entry) { return entry.second.observer == observer; }) > 0;
}

void NotificationManager::PostDestroyed(const Component& component) {
    // One by one, since a callback may remove others that wait for the same component.
    const int instanceID = component.GetInstanceID();
    while (m_Registrations.contains(instanceID))
        m_Registrations.extract(m_Registrations.lower_bound(instanceID)).mapped().callback();
}

template <class TransferFunction> void NotificationManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}

IMPLEMENT_CLASS(NotificationManager)

} // namespace Nuvak
