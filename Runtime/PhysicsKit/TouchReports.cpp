#include "Runtime/PhysicsKit/TouchReports.h"

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/ContactDispatcher.h"
#include "Runtime/PhysicsKit/Impacts.h"

#include <algorithm>

namespace Nuvak {

/// Whether the solver starts to hold the two apart in this step: also a little before they meet.
static bool Arrive(const btPersistentManifold& manifold, float touchDistance, float seconds) {
    for (int i = 0; i < manifold.getNumContacts(); ++i) {
        const btManifoldPoint& point = manifold.getContactPoint(i);
        if (point.m_distance1 - std::max(GetApproachSpeed(manifold, point), 0.0f) * seconds <= touchDistance)
            return true;
    }
    return false;
}

void TouchReports::StartStep() {
    if (!m_GoneBodies.empty())
        for (auto& touch : m_Contacts.GetTouches())
            for (const btRigidBody*& body : touch.data.bodies)
                if (m_GoneBodies.contains(body)) body = nullptr;
    m_GoneBodies.clear();
    m_Contacts.StartStep();
    m_Triggers.StartStep();
    contacts.clear();
    points.clear();
}

void TouchReports::EndStep() {
    ReportEndedContacts();
    ReportTriggers();
}

void TouchReports::SeeContact(const btPersistentManifold& manifold, float touchDistance, float seconds) {
    const ActorRecord *first = &ActorOf(*manifold.getBody0()), *second = &ActorOf(*manifold.getBody1());
    const ContactReporting reporting = std::max(first->reporting, second->reporting);
    if (reporting == ContactReporting::None) return;

    // A pair may have several manifolds, not all with the same one first.
    const bool isSwapped = second->id.index < first->id.index;
    if (isSwapped) std::swap(first, second);

    auto* touch = m_Contacts.See(first->id, second->id);
    if (!touch) {
        if (!Arrive(manifold, touchDistance, seconds)) return;
        touch = &m_Contacts.Begin(first->id, second->id);
    }
    // Each time: a body may have left the world and come back since the last step.
    touch->data.bodies[0] = first->body.get();
    touch->data.bodies[1] = second->body.get();
    if (!touch->isNew && reporting != ContactReporting::BeginEndAndStay) return;

    ContactReport& report = GetReport(*touch);
    for (int i = 0; i < manifold.getNumContacts(); ++i) {
        const btManifoldPoint& point = manifold.getContactPoint(i);
        const btVector3 normal = isSwapped ? -point.m_normalWorldOnB : point.m_normalWorldOnB;
        points.push_back({{ContactDispatcher::ShapeOf(point, isSwapped ? 1 : 0),
                           ContactDispatcher::ShapeOf(point, isSwapped ? 0 : 1)},
                          FromBullet(point.m_positionWorldOnB),
                          FromBullet(normal)});
        ++report.pointCount;
    }
}

/// The touch's report of this step. Its points are the last ones, so that those of one more manifold can follow.
ContactReport& TouchReports::GetReport(ContactTable::Touch& touch) {
    const auto end = static_cast<uint32_t>(points.size());
    if (touch.data.report < contacts.size() && contacts[touch.data.report].number == touch.number) {
        ContactReport& report = contacts[touch.data.report];
        if (report.firstPoint + report.pointCount == end) return report;
        for (uint32_t i = 0; i < report.pointCount; ++i) points.push_back(points[report.firstPoint + i]);
        report.firstPoint = end;
        return report;
    }
    touch.data.report = static_cast<uint32_t>(contacts.size());
    const btVector3 velocity = touch.data.bodies[0]->getLinearVelocity() - touch.data.bodies[1]->getLinearVelocity();
    const TouchState state = touch.isNew ? TouchState::Begin : TouchState::Stay;
    contacts.push_back({state, touch.number, {touch.first, touch.second}, FromBullet(velocity), end, 0});
    return contacts.back();
}

void TouchReports::ReportEndedContacts() {
    const auto rests = [](const ContactTouch& touch) {
        return touch.bodies[0] && touch.bodies[1] && !touch.bodies[0]->isActive() && !touch.bodies[1]->isActive();
    };
    const ptrdiff_t firstEnd = std::ssize(contacts);
    m_Contacts.EndStep(rests, [this](const auto& touch) {
        contacts.push_back({TouchState::End, touch.number, {touch.first, touch.second}, {}, 0, 0});
    });
    std::ranges::rotate(contacts, contacts.begin() + firstEnd);
}

void TouchReports::SeeTrigger(const btPersistentManifold& manifold) {
    const int triggerSide = IsTrigger(*manifold.getBody0()) ? 0 : 1;
    const bool isAwake = manifold.getBody0()->isActive() || manifold.getBody1()->isActive();
    for (int i = 0; i < manifold.getNumContacts(); ++i) {
        const btManifoldPoint& point = manifold.getContactPoint(i);
        if (point.m_distance1 > 0) continue;
        const ShapeId trigger = ContactDispatcher::ShapeOf(point, triggerSide);
        const ShapeId other = ContactDispatcher::ShapeOf(point, 1 - triggerSide);
        auto* touch = m_Triggers.See(trigger, other);
        if (!touch) touch = &m_Triggers.Begin(trigger, other);
        touch->data.isAwake = isAwake;
    }
}

void TouchReports::ReportTriggers() {
    triggers.clear();
    const auto rests = [](const TriggerTouch&) { return false; };
    m_Triggers.EndStep(rests, [this](const auto& touch) {
        triggers.push_back({TouchState::End, touch.number, touch.first, touch.second});
    });
    for (const auto& touch : m_Triggers.GetTouches())
        if (touch.isNew || touch.data.isAwake)
            triggers.push_back(
                {touch.isNew ? TouchState::Begin : TouchState::Stay, touch.number, touch.first, touch.second});
}

} // namespace Nuvak
