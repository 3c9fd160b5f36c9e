// The plain values that a physics scene and its users hand to each other.
//
// Lengths are world units, angles radians, times seconds. A pose has no scale: who has one builds it into the shape.
#pragma once

#include "Runtime/Math/Quaternionf.h"
#include "Runtime/Math/Scalar.h"
#include "Runtime/Math/Vector3f.h"
#include "Runtime/Serialize/EnumNames.h"

#include <cstdint>
#include <memory>
#include <variant>

namespace Nuvak {

class CollisionMesh;

/// Names something that a scene owns. One made by default names nothing. When its object is gone it names nothing any
/// more, and the scene passes over calls with it.
template <class Object> struct PhysicsId {
    uint32_t index = 0;
    uint32_t generation = 0;

    explicit constexpr operator bool() const { return generation != 0; }
    constexpr bool operator==(const PhysicsId&) const = default;
};

using ActorId = PhysicsId<struct ActorRecord>;
using ShapeId = PhysicsId<struct ShapeRecord>;
using JointId = PhysicsId<struct JointRecord>;
/// The one made by default is the scene's default material.
using MaterialId = PhysicsId<struct MaterialRecord>;

struct PhysicsPose {
    Vector3f position;
    Quaternionf rotation;

    constexpr bool operator==(const PhysicsPose&) const = default;
};

constexpr Vector3f operator*(const PhysicsPose& pose, const Vector3f& point) {
    return pose.position + pose.rotation * point;
}
constexpr PhysicsPose operator*(const PhysicsPose& a, const PhysicsPose& b) {
    return {a * b.position, a.rotation * b.rotation};
}
constexpr PhysicsPose Inverse(const PhysicsPose& pose) {
    const Quaternionf back = Conjugate(pose.rotation);
    return {back * -pose.position, back};
}

// Surfaces ----------------------------------------------------------------------------------------------------------

/// How the values of two touching surfaces become one. Of two different ways, the later one here counts.
enum class CombineMode { Average = 0, Minimum = 1, Multiply = 2, Maximum = 3 };

struct SurfaceMaterial {
    float dynamicFriction = 0.6f;
    float staticFriction = 0.6f;
    float bounciness = 0; ///< from 0 to 1
    CombineMode frictionCombine = CombineMode::Average;
    CombineMode bounceCombine = CombineMode::Average;

    /// Along this direction of the shape's own space the second pair of frictions counts. Zero: the first pair counts
    /// everywhere.
    Vector3f frictionDirection2{};
    float dynamicFriction2 = 0;
    float staticFriction2 = 0;
};

// Shapes ------------------------------------------------------------------------------------------------------------

inline constexpr int kLayerCount = 32;

struct BoxGeometry {
    Vector3f halfExtents;
    bool operator==(const BoxGeometry&) const = default;
};
struct SphereGeometry {
    float radius = 0;
    bool operator==(const SphereGeometry&) const = default;
};
/// Stands along the y axis. `height` is that of the cylinder between the centres of the caps.
struct CapsuleGeometry {
    float radius = 0;
    float height = 0;
    bool hasMass = true; ///< one that stands for a ray has none
    bool operator==(const CapsuleGeometry&) const = default;
};
/// Triangles, a height field or a convex hull. Triangles on a body that moves freely act as their hull.
struct MeshGeometry {
    std::shared_ptr<const CollisionMesh> mesh;
    bool operator==(const MeshGeometry&) const = default;
};

/// The force of a tyre by the speed at which it slips over the ground: it rises from nothing to the extremum, goes over
/// to the asymptote and stays there. The stiffness multiplies it. A wheel that stands doesn't slip up to the extremum's
/// force.
struct WheelFrictionCurve {
    float extremumSlip = 1, extremumValue = 20000;
    float asymptoteSlip = 2, asymptoteValue = 10000;
    float stiffnessFactor = 1;
    bool operator==(const WheelFrictionCurve&) const = default;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(extremumSlip, "extremumSlip");
        transfer.Transfer(extremumValue, "extremumValue");
        transfer.Transfer(asymptoteSlip, "asymptoteSlip");
        transfer.Transfer(asymptoteValue, "asymptoteValue");
        transfer.Transfer(stiffnessFactor, "stiffnessFactor");
    }
};
/// Carries its body on a spring along its y axis and rolls along its z axis. Its origin is the hub at the top of the
/// travel. It feels the ground by a ray: nothing runs into it, and it adds nothing to the body's mass.
struct WheelGeometry {
    float radius = 0;
    float travel = 0;
    float spring = 0, damper = 0;
    float restCompression = 0; ///< the part of the travel from which on the spring pushes
    float mass = 1;            ///< of the disc that spins
    WheelFrictionCurve forward{}, sideways{};
    bool operator==(const WheelGeometry&) const = default;
};

using ShapeGeometry = std::variant<BoxGeometry, SphereGeometry, CapsuleGeometry, MeshGeometry, WheelGeometry>;

/// Whether a shape can be made of it: it has a finite size above 0 in each direction.
bool HasSize(const ShapeGeometry& geometry);

struct ShapeSettings {
    ShapeGeometry geometry;
    PhysicsPose localPose{}; ///< in the actor's space
    MaterialId material{};
    int layer = 0;          ///< 0 to 31
    bool isTrigger = false; ///< reports what enters and leaves it, and holds nothing up
    bool hitByRays = true;
    void* userData = nullptr;
};

// Bodies ------------------------------------------------------------------------------------------------------------

/// The motions that a body can be kept from, along and about the axes of the world.
enum FreezeFlags : uint32_t {
    kFreezePositionX = 2,
    kFreezePositionY = 4,
    kFreezePositionZ = 8,
    kFreezeRotationX = 16,
    kFreezeRotationY = 32,
    kFreezeRotationZ = 64,
    kFreezeAll = 0x7E,
};

struct BodySettings {
    float mass = 1;
    float drag = 0; ///< each second the velocity loses this part of itself: v * max(0, 1 - drag * step) in each step
    float angularDrag = 0.05f;
    float maxAngularVelocity = 100;
    uint32_t freeze = 0; ///< FreezeFlags
    bool useGravity = true;
    bool isKinematic = false;  ///< moved by its owner only, and not to be stopped
    bool isContinuous = false; ///< thin things stop it however fast it is, but not always a hull
    bool sweepsBodies = true;  ///< those things may be bodies too
};

/// Whether a body can have this mass. Reports an error when not.
bool CheckMass(float mass);

enum class ForceMode {
    Force = 0,          ///< acts until the end of the next step
    Impulse = 1,        ///< acts at once
    VelocityChange = 2, ///< an impulse that heavy bodies feel as much as light ones
    Acceleration = 5,   ///< a force that heavy bodies feel as much as light ones
};

// Joints ------------------------------------------------------------------------------------------------------------

enum class JointMotion { Locked = 0, Limited = 1, Free = 2 };

/// An end of a joint's range. With a spring, the range ends softly: from there on, spring and damper pull back.
struct SoftJointLimit {
    float limit = 0;      ///< radians or a distance
    float bounciness = 0; ///< how much of its speed a motion keeps that runs into a hard end
    float spring = 0;
    float damper = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(limit, "limit");
        transfer.Transfer(bounciness, "bounciness");
        transfer.Transfer(spring, "spring");
        transfer.Transfer(damper, "damper");
    }
};

enum JointDriveMode : int { kDriveNone = 0, kDrivePosition = 1, kDriveVelocity = 2 };

/// Pulls a motion of a joint towards a target position, a target velocity or both.
struct JointDrive {
    int mode = kDriveNone; ///< JointDriveMode flags
    float positionSpring = 0;
    float positionDamper = 0;
    float maximumForce = std::numeric_limits<float>::max();

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.SetVersion(2);
        TransferBits<JointDriveMode>(transfer, mode, "mode");
        transfer.Transfer(positionSpring, "positionSpring");
        transfer.Transfer(positionDamper, "positionDamper");
        transfer.Transfer(maximumForce, "maximumForce");
    }
};

/// Turns the twist of a joint with up to `force` until it has the velocity.
struct JointMotorSettings {
    bool isOn = false;
    float targetVelocity = 0;
    float force = 0;
    bool freeSpin = false; ///< never slows a faster turn down
};

/// Where a joint sits on one of its two sides, in the actor's space, or in the world's for the world. The two
/// directions are perpendicular unit vectors.
struct JointFrame {
    Vector3f anchor;
    Vector3f axis = Vector3f::kRight;
    Vector3f normal = Vector3f::kUp;
};

/// A joint has six motions of its first actor against the second: three along the axis, the normal and their cross
/// product, and three about them, which are called twist, swing 1 and swing 2. Each is locked, limited or free, and may
/// be driven. The two actors don't collide with each other.
struct JointSettings {
    JointFrame frames[2];

    JointMotion linearMotion[3] = {JointMotion::Locked, JointMotion::Locked, JointMotion::Locked};
    JointMotion twistMotion = JointMotion::Locked;
    JointMotion swing1Motion = JointMotion::Locked;
    JointMotion swing2Motion = JointMotion::Locked;

    SoftJointLimit linearLimit; ///< the greatest distance in the directions that are limited, taken together
    float leastDistance = 0;    ///< in the same directions, and as soft
    SoftJointLimit lowTwistLimit, highTwistLimit;
    SoftJointLimit swing1Limit, swing2Limit; ///< to both sides

    JointDrive linearDrive[3];
    Vector3f targetPosition, targetVelocity;
    JointDrive twistDrive, swingDrive;
    JointDrive slerpDrive; ///< takes the place of the other two when `useSlerpDrive` is set
    bool useSlerpDrive = false;
    Quaternionf targetRotation;
    Vector3f targetAngularVelocity; ///< about the axis, the normal and their cross product
    JointMotorSettings twistMotor;

    float breakForce = kInfinity;
    float breakTorque = kInfinity;
};

// Reports -----------------------------------------------------------------------------------------------------------

/// What an actor wants to hear about its touches. A pair of actors is reported as the one says who asks for more.
enum class ContactReporting { None = 0, BeginAndEnd = 1, BeginEndAndStay = 2 };

enum class TouchState { Begin, Stay, End };

struct ShapeContact {
    ShapeId shapes[2];
    Vector3f position; ///< in the world
    Vector3f normal;   ///< from the second actor towards the first
};

/// One pair of actors that touch, or did until now.
struct ContactReport {
    TouchState state = TouchState::Begin;
    /// The same from the beginning of a touch to its end, and then free for another. Small enough to index an array.
    uint32_t number = 0;
    ActorId actors[2]; ///< may be gone by now when the touch ended
    /// The first actor's velocity minus the second's, before the contact stopped them.
    Vector3f relativeVelocity;
    uint32_t firstPoint = 0, pointCount = 0; ///< in the scene's contact points; none when the touch ended
};

struct TriggerReport {
    TouchState state = TouchState::Begin;
    uint32_t number = 0;    ///< as that of a contact, but counted apart
    ShapeId trigger, other; ///< may be gone by now when the touch ended
};

/// The joint holds nothing any more, but keeps its ID until it is destroyed.
struct JointBreakReport {
    JointId joint;
    float impulse = 0;
};

// Queries -----------------------------------------------------------------------------------------------------------

struct ShapeHit {
    ShapeId shape;
    Vector3f position;
    Vector3f normal;
    float distance = 0;
    uint32_t triangle = 0; ///< of a triangle mesh, else 0
    float u = 0, v = 0;    ///< the weights of the triangle's second and third corner
};

} // namespace Nuvak
