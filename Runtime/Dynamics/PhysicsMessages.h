// Turns what a step reported into messages for scripts: first triggers, then collisions, then broken joints.
//
// Whoever hears that a touch began also hears that it ended, whatever happens to the other side in between. Only a game
// object that is destroyed itself hears "OnDestroy" and nothing more. Each touch that goes on is remembered with its
// receivers, under the number that the scene gave it. A side that is destroyed can't wait for the next step: its
// touches end at once, while the others can still see who leaves.
//
// Nothing can be destroyed at once during these messages.
#pragma once

#include "Runtime/Dynamics/Collision.h"

#include <deque>
#include <optional>
#include <unordered_map>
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
    /// What a component has in a touch.
    struct Part {
        uint32_t touch;
        ListNode<Part> node{*this};
    };
    using PartsOfComponents = std::unordered_map<const Component*, List<Part>>;

    struct TriggerRecord {
        Collider* trigger;
        Collider* other;
        PPtr<GameObject> otherReceiver; // a body may go and leave its collider behind
        Part parts[2];
    };
    struct CollisionRecord : ContactRecord {
        Part colliderParts[2], bodyParts[2];
    };

    void RecordTouches();
    static void Join(PartsOfComponents& parts, const Component& component, Part& part, uint32_t touch);
    static std::vector<uint32_t> TakeTouches(PartsOfComponents& parts, const Component& component);
    void DeliverJointBreaks();
    static void Send(MessageIdentifier message, const TriggerRecord& record);
    static void Send(MessageIdentifier message, const CollisionRecord& record);
    static void End(std::optional<TriggerRecord>& record);
    static void End(std::optional<CollisionRecord>& record);

    const PhysicsScene& m_Scene;
    PartsOfComponents m_TriggerParts, m_ContactParts;
    // By the numbers of the touches. Empty for those that are over.
    std::deque<std::optional<TriggerRecord>> m_Triggers;
    std::deque<std::optional<CollisionRecord>> m_Contacts;
    std::vector<std::pair<int, float>> m_BrokenJoints; // instance IDs and impulses
};

} // namespace Nuvak
