// What a scene keeps for each thing that it names by an ID. Only sources of this room include it.
#pragma once

#include "Runtime/PhysicsKit/PhysicsTypes.h"
#include "Runtime/Utilities/IntrusiveList.h"

#include <BulletCollision/CollisionDispatch/btCollisionObject.h>
#include <BulletCollision/CollisionShapes/btCompoundShape.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

#include <algorithm>
#include <array>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace Nuvak {

class JointConstraint;
struct CollisionMeshData;

/// Holds records that never move, and finds them by their IDs. An ID whose record was removed finds nothing, also when
/// the place is in use again.
template <class Record> class RecordTable {
public:
    using Id = PhysicsId<Record>;

    std::pair<Id, Record&> Add() {
        if (m_Free.empty()) {
            m_Free.push_back(static_cast<uint32_t>(m_Slots.size()));
            m_Slots.emplace_back();
        }
        std::ranges::pop_heap(m_Free, std::greater());
        const uint32_t index = m_Free.back();
        m_Free.pop_back();
        Slot& slot = m_Slots[index];
        slot.record = std::make_unique<Record>();
        return {Id{index, slot.generation}, *slot.record};
    }
    void Remove(Id id) {
        Slot& slot = m_Slots[id.index];
        slot.record.reset();
        ++slot.generation;
        m_Free.push_back(id.index);
        std::ranges::push_heap(m_Free, std::greater());
    }
    Record* Find(Id id) {
        if (id.index >= m_Slots.size()) return nullptr;
        Slot& slot = m_Slots[id.index];
        return slot.generation == id.generation ? slot.record.get() : nullptr;
    }
    /// The function may remove records.
    template <class Function> void ForEach(Function function) {
        for (Slot& slot : m_Slots)
            if (slot.record) function(*slot.record);
    }

private:
    struct Slot {
        uint32_t generation = 1;
        std::unique_ptr<Record> record;
    };
    std::vector<Slot> m_Slots;
    std::vector<uint32_t> m_Free; ///< a heap, the lowest first: what is made again gets the places that it had
};

struct MaterialRecord {
    SurfaceMaterial material;
    List<ShapeRecord> shapes; ///< that have it
};

struct WheelState {
    float motorTorque = 0, brakeTorque = 0;
    float spin = 0;
    float compression = 0;           ///< when its body was last awake
    std::array<float, 3> impulses{}; ///< of the last step: up, forward and sideways
};

struct ShapeRecord {
    ShapeId id;
    ActorRecord* actor = nullptr;
    ShapeSettings settings;
    const SurfaceMaterial* material = nullptr;
    ListNode<ShapeRecord> materialNode{*this};
    std::unique_ptr<btCollisionShape> shape; ///< points back here
    /// Of a box or a hull, for round shapes that touch it. Made when the first one comes near.
    std::shared_ptr<const CollisionMeshData> surface;
    std::unique_ptr<btCollisionObject> trigger;
    WheelState wheel;

    bool IsWheel() const { return !trigger && std::holds_alternative<WheelGeometry>(settings.geometry); }
    /// Whether others run into it.
    bool IsSolid() const { return !trigger && !IsWheel(); }
    bool HasMass() const {
        const auto* capsule = std::get_if<CapsuleGeometry>(&settings.geometry);
        return IsSolid() && (!capsule || capsule->hasMass);
    }
};

/// What a body's load would have given it, had it not stood as firm as the ground.
struct LoadMotion {
    btVector3 velocity{0, 0, 0}, spin{0, 0, 0};
};

/// What a contact had to hold in the last step.
struct HeldContact {
    btVector3 normal, place; ///< on the first body
    btScalar impulse;
    btVector3 friction;
    btScalar distance = 0;
};

struct ActorRecord {
    ActorId id;
    void* userData = nullptr;
    bool isStatic = false;
    bool isActive = true;
    ContactReporting reporting = ContactReporting::None;
    BodySettings settings;
    std::vector<ShapeRecord*> shapes;
    std::vector<ShapeRecord*> wheels; ///< those of its shapes
    std::vector<JointRecord*> joints;

    /// Bullet's body has its origin in the centre of mass, and its axes along those of the inertia. This is where that
    /// frame stands in the actor's space.
    PhysicsPose massFrame;
    Vector3f inertia = Vector3f::kOne;

    std::unique_ptr<btRigidBody> body; ///< points back here
    std::unique_ptr<btCompoundShape> compound;

    // Waiting for the next step.
    Vector3f force, torque;
    std::optional<PhysicsPose> kinematicTarget;

    bool hasSettled = false, hadSettled = false; ///< by the solver for loads, in the last two steps that it was awake

    // Notes of a step, and what the last one left for it.
    Vector3f velocityGain;              ///< by the forces
    bool mayBePassed = false;           ///< by something fast, in spite of their contacts
    std::optional<size_t> bounce;       ///< its place among those of the step
    LoadMotion missedMotion, dueMotion; ///< in this step, and from the last one
    /// Those with things that have gone: since the step began, and before. What comes in place of such a thing, as
    /// ground that was made anew, is likely to hold as much.
    std::vector<HeldContact> lostContacts, oldLostContacts;

    void StartStep() {
        velocityGain = Vector3f::kZero;
        mayBePassed = false;
        bounce.reset();
        dueMotion = std::exchange(missedMotion, {});
        oldLostContacts.clear();
        oldLostContacts.swap(lostContacts);
    }
};

inline ActorRecord& ActorOf(const btCollisionObject& object) {
    return *static_cast<ActorRecord*>(object.getUserPointer());
}
/// Else it's a body, with all of its solid shapes.
inline bool IsTrigger(const btCollisionObject& object) {
    return object.getInternalType() != btCollisionObject::CO_RIGID_BODY;
}
inline btVector3 VelocityAt(const btCollisionObject& object, const btVector3& place) {
    const btRigidBody* body = btRigidBody::upcast(&object);
    return body ? body->getVelocityInLocalPoint(place - body->getCenterOfMassPosition()) : btVector3(0, 0, 0);
}

/// What a body's spin makes of a direction that turns with it.
inline btVector3 TurnAlong(const btRigidBody& body, const btVector3& direction, btScalar seconds) {
    const btVector3& spin = body.getAngularVelocity();
    return spin.isZero() ? direction : direction.rotate(spin.normalized(), spin.length() * seconds);
}
/// How far the body takes a point with it between two moments, in seconds from where the step begins.
inline btVector3 GetCarriedWay(const btRigidBody& body, const btVector3& point, btScalar from, btScalar to) {
    const btVector3& velocity = body.getLinearVelocity();
    const btVector3 arm = point - body.getCenterOfMassPosition() - velocity * from;
    return velocity * (to - from) + (TurnAlong(body, arm, to - from) - arm);
}

struct JointRecord {
    JointId id;
    void* userData = nullptr;
    ActorRecord* actors[2] = {};
    JointSettings settings;
    std::unique_ptr<JointConstraint> constraint; ///< none while the joint holds nothing
    bool isBroken = false;
    ListNode<JointRecord> holdingNode{*this};
};

} // namespace Nuvak
