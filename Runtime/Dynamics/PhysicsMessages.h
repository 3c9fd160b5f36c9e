// Turns what a step reported into messages for scripts: first triggers, then collisions, then broken joints.
//
// Whoever hears that a touch began also hears that it ended, whatever happens to the two sides in between. For that,
// each touch that goes on is remembered with its receivers, under the number that the scene gave it. A side that is
// destroyed can't wait for the next step: its touches end at once, while the others can still see who leaves.
//
// Nothing can be destroyed at once during these messages.
#pragma once

#include "Runtime/Dynamics/Collision.h"

#include <optional>
#include <vector>

namespace Nuvak {

class PhysicsScene;

class PhysicsMessages {
public:
    explicit PhysicsMessages(const PhysicsScene& scene) : m_Scene(scene) {}

    /// Once after each step.
    void Deliver();

    /// For a body or a collider that is about to be destroyed.
    void EndTouchesOf(const Component& component);
    void EndAllTouches();

private:
    struct TriggerRecord {
        Collider* trigger;
        Collider* other;
        PPtr<GameObject> otherReceiver; // a body may go and leave its collider behind
    };

    void RecordTouches();
    void DeliverJointBreaks();
    static void Send(MessageIdentifier message, const TriggerRecord& record);
    static void Send(MessageIdentifier message, const ContactRecord& record);
    static void End(std::optional<TriggerRecord>& record);
    static void End(std::optional<ContactRecord>& record);

    const PhysicsScene& m_Scene;
    // By the numbers of the touches. Empty for those that are over.
    std::vector<std::optional<TriggerRecord>> m_Triggers;
    std::vector<std::optional<ContactRecord>> m_Contacts;
    std::vector<std::pair<int, float>> m_BrokenJoints; // instance IDs and impulses
};

} // namespace Nuvak
