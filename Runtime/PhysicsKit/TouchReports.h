// Tells which pairs began to touch in a step, go on to, or have parted. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsTypes.h"
#include "Runtime/PhysicsKit/TouchTable.h"

#include <unordered_set>
#include <vector>

class btPersistentManifold;
class btRigidBody;

namespace Nuvak {

class TouchReports {
public:
    // Of the last step.
    std::vector<ContactReport> contacts;
    std::vector<ShapeContact> points;
    std::vector<TriggerReport> triggers;

    void StartStep();
    void SeeContact(const btPersistentManifold& manifold, float touchDistance, float seconds);
    void SeeTrigger(const btPersistentManifold& manifold);
    void EndStep();

    /// A body that leaves the world.
    void Forget(const btRigidBody& body) { m_GoneBodies.insert(&body); }

private:
    struct ContactTouch {
        const btRigidBody* bodies[2]; ///< null when they have left the world since the last step
        uint32_t report = 0;          ///< its place among the reports, if it has one in this step
    };
    struct TriggerTouch {
        bool isAwake = true;
    };
    using ContactTable = TouchTable<ActorId, ContactTouch>;

    ContactReport& GetReport(ContactTable::Touch& touch);
    void ReportEndedContacts();
    void ReportTriggers();

    ContactTable m_Contacts;
    TouchTable<ShapeId, TriggerTouch> m_Triggers;
    std::unordered_set<const btRigidBody*> m_GoneBodies; ///< since the last step
};

} // namespace Nuvak
