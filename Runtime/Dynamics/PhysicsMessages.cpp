#include "Runtime/Dynamics/PhysicsMessages.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Dynamics/Joint.h"
#include "Runtime/PhysicsKit/PhysicsScene.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

namespace {

class NoImmediateDestroy {
public:
    NoImmediateDestroy() { SetDisallowImmediateDestroy(true); }
    ~NoImmediateDestroy() { SetDisallowImmediateDestroy(m_WasDisallowed); }
    NoImmediateDestroy(const NoImmediateDestroy&) = delete;
    NoImmediateDestroy& operator=(const NoImmediateDestroy&) = delete;

private:
    const bool m_WasDisallowed = IsImmediateDestroyDisallowed();
};

template <class Record> std::optional<Record>& PlaceOf(std::deque<std::optional<Record>>& records, uint32_t number) {
    while (number >= records.size()) records.emplace_back();
    return records[number];
}

/// For a game object that is being destroyed, "OnDestroy" is the end of everything.
void SendTo(GameObject* receiver, MessageIdentifier message, const MessageData& data) {
    if (receiver && !receiver->IsBeingDestroyed()) receiver->DispatchMessage(message, data);
}

} // namespace

void PhysicsMessages::Deliver() {
    RecordTouches();
    {
        const NoImmediateDestroy guard;
        for (const TriggerReport& report : m_Scene.GetTriggerReports()) {
            std::optional<TriggerRecord>& record = m_Triggers[report.number];
            switch (report.state) {
            case TouchState::Begin: Send("OnTriggerEnter", *record); break;
            case TouchState::Stay: Send("OnTriggerStay", *record); break;
            case TouchState::End: End(record); break;
            }
        }
        for (const ContactReport& report : m_Scene.GetContactReports()) {
            std::optional<CollisionRecord>& record = m_Contacts[report.number];
            switch (report.state) {
            case TouchState::Begin: Send("OnCollisionEnter", *record); break;
            case TouchState::Stay: Send("OnCollisionStay", *record); break;
            case TouchState::End: End(record); break;
            }
        }
    }
    DeliverJointBreaks();
}

/// Finds out who all the shapes and joints are before any script runs, which may take them out of the scene.
void PhysicsMessages::RecordTouches() {
    for (const TriggerReport& report : m_Scene.GetTriggerReports()) {
        if (report.state != TouchState::Begin) continue;
        TriggerRecord& record = PlaceOf(m_Triggers, report.number).emplace();
        record.trigger = Collider::Of(report.trigger);
        record.other = Collider::Of(report.other);
        record.otherReceiver = &record.other->GetReceiver();
        Join(m_TriggerParts, *record.trigger, record.parts[0], report.number);
        Join(m_TriggerParts, *record.other, record.parts[1], report.number);
    }
    for (const ContactReport& report : m_Scene.GetContactReports()) {
        if (report.state == TouchState::End) continue;
        std::optional<CollisionRecord>& record = PlaceOf(m_Contacts, report.number);
        if (report.state == TouchState::Begin) record.emplace();
        record->relativeVelocity = report.relativeVelocity;
        record->points = m_Scene.GetContactPoints().subspan(report.firstPoint, report.pointCount);
        for (int i = 0; i < 2; ++i) {
            ContactSide& side = record->sides[i];
            auto* collider = static_cast<Collider*>(m_Scene.GetUserData(record->points[0].shapes[i]));
            if (std::exchange(side.collider, collider) != collider)
                Join(m_ContactParts, *collider, record->colliderParts[i], report.number);
            if (report.state != TouchState::Begin) continue;
            side.body = collider->GetRigidbody();
            side.gameObject = &collider->GetReceiver();
            if (side.body) Join(m_ContactParts, *side.body, record->bodyParts[i], report.number);
        }
    }
    m_BrokenJoints.clear();
    for (const JointBreakReport& report : m_Scene.GetJointBreakReports())
        m_BrokenJoints.emplace_back(static_cast<Joint*>(m_Scene.GetUserData(report.joint))->GetInstanceID(),
                                    report.impulse);
}

void PhysicsMessages::Join(PartsOfComponents& parts, const Component& component, Part& part, uint32_t touch) {
    part.touch = touch;
    parts[&component].push_back(part.node);
}

void PhysicsMessages::DeliverJointBreaks() {
    for (const auto& [instanceID, impulse] : m_BrokenJoints) {
        auto* joint = static_cast<Joint*>(Object::LookUpInstanceID(instanceID));
        if (!joint) continue;
        if (joint->IsActive()) {
            const NoImmediateDestroy guard;
            joint->GetGameObject()->DispatchMessage("OnJointBreak", impulse);
        }
        DestroyObjectImmediate(joint, true);
    }
}

void PhysicsMessages::EndTouchesOf(const Component& component) {
    const NoImmediateDestroy guard;
    for (const uint32_t touch : TakeTouches(m_TriggerParts, component)) End(m_Triggers[touch]);
    for (const uint32_t touch : TakeTouches(m_ContactParts, component))
        for (int i = 0; i < 2 && m_Contacts[touch]; ++i) {
            std::optional<CollisionRecord>& record = m_Contacts[touch];
            ContactSide& side = record->sides[i];
            if (side.body ? side.body == &component : side.collider == &component)
                End(record);
            else if (side.collider == &component)
                side.collider = nullptr;
        }
}

/// Those that the component takes part in, in the order of their numbers.
std::vector<uint32_t> PhysicsMessages::TakeTouches(PartsOfComponents& parts, const Component& component) {
    std::vector<uint32_t> touches;
    auto own = parts.extract(&component);
    if (own.empty()) return touches;
    for (const Part& part : own.mapped()) touches.push_back(part.touch);
    std::ranges::sort(touches);
    return touches;
}

void PhysicsMessages::EndAllTouches() {
    const NoImmediateDestroy guard;
    for (std::optional<TriggerRecord>& record : m_Triggers) End(record);
    for (std::optional<CollisionRecord>& record : m_Contacts) End(record);
}

void PhysicsMessages::Send(MessageIdentifier message, const TriggerRecord& record) {
    SendTo(record.trigger->GetGameObject(), message, *record.other);
    SendTo(record.otherReceiver, message, *record.trigger);
}

void PhysicsMessages::Send(MessageIdentifier message, const CollisionRecord& record) {
    for (int side = 0; side < 2; ++side) {
        Collision collision(record, side);
        SendTo(record.sides[side].gameObject, message, collision);
    }
}

void PhysicsMessages::End(std::optional<TriggerRecord>& record) {
    if (!record) return;
    Send("OnTriggerExit", *record);
    record.reset();
}

void PhysicsMessages::End(std::optional<CollisionRecord>& record) {
    if (!record) return;
    record->points = {};
    Send("OnCollisionExit", *record);
    record.reset();
}

} // namespace Nuvak
