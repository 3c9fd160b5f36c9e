#pragma once

#include "Runtime/BaseClasses/GameManager.h"

#include <functional>
#include <map>
#include <unordered_map>
#include <vector>

namespace Nuvak {

class Component;

/// Tells observers of the end of components that aren't theirs: an animation must not move a transform that is gone.
class NotificationManager : public GlobalGameManager {
    DECLARE_CLASS(NotificationManager, GlobalGameManager)
public:
    /// Called once, when the component is freed. `observer` only names the registration.
    void AddObserver(Component& component, const void* observer, std::function<void()> callback);
    /// Ends all registrations of an observer. False when there were none.
    bool RemoveObserver(const void* observer);

    /// For the component itself.
    void PostDestroyed(const Component& component);

private:
    struct Registration {
        const void* observer;
        std::function<void()> callback;
    };
    std::multimap<int, Registration> m_Registrations;                // by the component's instance ID
    std::unordered_map<const void*, std::vector<int>> m_ObservedIDs; // by the observer; also of some that are gone
};

} // namespace Nuvak
