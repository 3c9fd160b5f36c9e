// Behaviours are components that can be switched off. While its game object is active and it is enabled, a behaviour
// stands in the lists of the managers that call it.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/BaseClasses/WalkedList.h"

namespace Nuvak {

class Behaviour : public Component {
    DECLARE_CLASS(Behaviour, Component)
public:
    bool GetEnabled() const { return m_Enabled && m_SuspensionCount == 0; }
    void SetEnabled(bool enabled);
    /// Disables it until each of these is taken back, or somebody enables it. Its copies know nothing of that.
    void SetSuspended(bool suspended);

    /// Whether it stands in its managers' lists.
    bool IsRegistered() const { return m_IsRegistered; }

    // A derived class that overrides these calls them first.
    void Awake(AwakeMode mode) override;
    void Deactivate(DeactivateMode mode) override;

protected:
    /// Enters and leaves the lists of this behaviour's managers. Called in turn, never twice in a row.
    virtual void RegisterWithManagers() {}
    virtual void UnregisterFromManagers() {}

    /// Brings the registration up to date, given whether the game object is active.
    virtual void RefreshRegistration(bool isActive);

private:
    bool m_Enabled = true;
    bool m_IsRegistered = false;
    int m_SuspensionCount = 0;
};

/// Calls behaviours once for each of its updates, in the order in which they joined:
///
///     GetFixedBehaviourManager().Join<&ConstantForce::FixedUpdate>(m_FixedUpdatePlace, *this);
class BehaviourManager {
public:
    template <auto kMethod, class T> void Join(ListPlace& place, T& receiver) {
        Join(place, &receiver, [](void* object) { (static_cast<T*>(object)->*kMethod)(); });
    }
    /// `call` must not throw.
    void Join(ListPlace& place, void* receiver, void (*call)(void* receiver)) {
        m_Members.Join(place, {receiver, call});
    }
    void Leave(ListPlace& place) { m_Members.Leave(place); }

    void Update();

private:
    struct Member {
        void* receiver;
        void (*call)(void*);
    };
    WalkedList<Member> m_Members;
};

BehaviourManager& GetFixedBehaviourManager(); ///< before every physics step
BehaviourManager& GetBehaviourManager();      ///< once a frame
BehaviourManager& GetLateBehaviourManager();  ///< once a frame, after animation
BehaviourManager& GetUpdateManager();         ///< once a frame, right before drawing

} // namespace Nuvak
