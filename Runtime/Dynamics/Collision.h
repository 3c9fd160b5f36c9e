// What scripts are told when two things touch. A thing is a rigid body with all its colliders, or a collider that has
// no body.
#pragma once

#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Dynamics/Collider.h"
#include "Runtime/Dynamics/Rigidbody.h"
#include "Runtime/Scripting/Ref.h"
#include "Runtime/Scripting/ScriptArray.h"

#include <span>

namespace Nuvak {

/// One of the two things that touch.
struct ContactSide {
    GameObject* gameObject = nullptr; ///< the body's, or the collider's without one
    Rigidbody* body = nullptr;
    Collider* collider = nullptr; ///< that touched last; null when it was destroyed and its body goes on
};

/// A touch as the last step left it.
struct ContactRecord {
    ContactSide sides[2];
    Vector3f relativeVelocity; ///< of the first side against the second
    std::span<const ShapeContact> points;
};

struct ContactPoint {
    Vector3f point;  ///< in the world
    Vector3f normal; ///< towards this collider
    Ref<Collider> thisCollider;
    Ref<Collider> otherCollider;
};

/// A touch as one of its sides sees it, for as long as the message lasts.
struct Collision {
public:
    Collision(const ContactRecord& record, int ownSide) : m_Record(record), m_OwnSide(ownSide) {}
    Collision(const Collision&) = delete;
    Collision& operator=(const Collision&) = delete;

    // The other side. Game object and transform are those of its body, if it has one.
    GameObject& GetGameObject() const { return *GetOtherSide().gameObject; }
    Transform& GetTransform() const { return *GetGameObject().GetComponent<Transform>(); }
    Ref<Rigidbody> GetRigidbody() const { return GetOtherSide().body; }
    Ref<Collider> GetCollider() const { return GetOtherSide().collider; }

    /// How the other side moved against this one before the contact stopped them.
    Vector3f GetRelativeVelocity() const {
        return m_OwnSide == 0 ? -m_Record.relativeVelocity : m_Record.relativeVelocity;
    }

    /// A touch that ended has none.
    int GetContactCount() const { return static_cast<int>(m_Record.points.size()); }
    ContactPoint GetContact(int index) const;
    ScriptArray<ContactPoint> GetContacts() const;

private:
    const ContactSide& GetOtherSide() const { return m_Record.sides[1 - m_OwnSide]; }

    const ContactRecord& m_Record;
    const int m_OwnSide;
};

} // namespace Nuvak
