// A world of bodies that fall, roll and hold together.
//
// An actor is a body, or something that never moves; its shapes are what others run into. Joints tie two actors, or one
// to the world. All of them are named by IDs and belong to the scene.
//
// `Step` works in this order: forces, gravity and damping change the velocities, the spin is limited, touching shapes
// are found, contacts and joints are solved together, the poses follow. What began, went on and ended is reported once
// for each pair, in lists that the next step replaces. The same calls on two fresh scenes give the same poses to the
// last bit.
//
// A value that is infinite or not a number is reported as an error and changes nothing.
//
// Main thread only.
#pragma once

#include "Runtime/Math/AABB.h"
#include "Runtime/PhysicsKit/PhysicsTypes.h"

#include <memory>
#include <span>
#include <vector>

namespace Nuvak {

/// Read anew by each step. The defaults are for a game in metres.
struct PhysicsSettings {
    Vector3f gravity{0, -9.81f, 0};
    int solverIterations = 10;          ///< with more, long chains of joints are stiffer
    float bounceThreshold = 0.1f;       ///< slower impacts don't bounce
    float sleepVelocity = 0.2f;         ///< a body rests when it and all that it touches stay slower for a while
    float sleepAngularVelocity = 0.05f; ///< of a body 1 wide. Smaller ones may turn faster
    float touchDistance = 0.01f;        ///< shapes that come this close touch
    float maxPushSpeed = 30;            ///< how fast overlapping bodies are pushed apart
};

class PhysicsScene {
public:
    PhysicsScene();
    ~PhysicsScene();
    PhysicsScene(const PhysicsScene&) = delete;
    PhysicsScene& operator=(const PhysicsScene&) = delete;

    PhysicsSettings settings;

    /// Whether shapes of two layers collide. All do at first.
    void SetLayersCollide(int layerA, int layerB, bool collide);
    bool GetLayersCollide(int layerA, int layerB) const;

    /// Nothing happens for a time of zero.
    void Step(float seconds);
    /// While the time stands still: the forces would pile up until the next step.
    void ForgetForces();

    /// Forgets all that earlier steps left behind, so that the next ones depend only on what is made from now on. Only
    /// for a scene without active actors; answers false otherwise. Touches that go on are not reported as ended.
    bool Restart();

    // What the last step reported. Touches that ended come first.
    std::span<const ContactReport> GetContactReports() const;
    std::span<const ShapeContact> GetContactPoints() const;
    std::span<const TriggerReport> GetTriggerReports() const;
    std::span<const JointBreakReport> GetJointBreakReports() const;

    // Materials: shapes see each change at once. A shape whose material is gone has the default one.
    MaterialId CreateMaterial(const SurfaceMaterial& material);
    void SetMaterial(MaterialId id, const SurfaceMaterial& material);
    const SurfaceMaterial& GetMaterial(MaterialId id) const;
    void DestroyMaterial(MaterialId id);

    // Actors.
    ActorId CreateStaticActor(const PhysicsPose& pose, void* userData = nullptr);
    ActorId CreateBody(const PhysicsPose& pose, const BodySettings& body, void* userData = nullptr);
    /// Also destroys its shapes and joints.
    void DestroyActor(ActorId actor);
    void* GetUserData(ActorId actor) const;

    /// An actor that is switched off keeps its state, is not simulated, touches nothing, and its joints hold nothing.
    void SetActive(ActorId actor, bool active);
    void SetContactReporting(ActorId actor, ContactReporting reporting);

    /// The body's settings as they are now.
    const BodySettings& GetBody(ActorId actor) const;

    PhysicsPose GetPose(ActorId actor) const;
    /// Puts the actor there at once.
    void SetPose(ActorId actor, const PhysicsPose& pose);
    /// Moves a kinematic body there in the course of the next step, so that it pushes and carries what it touches.
    void SetKinematicTarget(ActorId actor, const PhysicsPose& pose);

    void SetMass(ActorId actor, float mass);
    /// Takes centre and inertia from the solid shapes, with the mass as it is. A body without one turns about its
    /// origin as if all of its mass were 1 away from it. Shapes that come, change or go don't do this by themselves.
    void UpdateMassFromShapes(ActorId actor);
    void SetCenterOfMass(ActorId actor, const Vector3f& localCenter);
    Vector3f GetCenterOfMass(ActorId actor) const;
    void SetDrag(ActorId actor, float drag);
    void SetAngularDrag(ActorId actor, float drag);
    void SetMaxAngularVelocity(ActorId actor, float radiansPerSecond);
    void SetUseGravity(ActorId actor, bool useGravity);
    void SetFreeze(ActorId actor, uint32_t freezeFlags);
    void SetKinematic(ActorId actor, bool kinematic);
    void SetContinuous(ActorId actor, bool continuous, bool sweepsBodies = true);

    // Velocities in the world, of the centre of mass.
    Vector3f GetVelocity(ActorId actor) const;
    void SetVelocity(ActorId actor, const Vector3f& velocity);
    Vector3f GetAngularVelocity(ActorId actor) const;
    void SetAngularVelocity(ActorId actor, const Vector3f& velocity);

    // In the world. They wake the body; a kinematic one feels nothing.
    void AddForce(ActorId actor, const Vector3f& force, ForceMode mode = ForceMode::Force);
    void AddTorque(ActorId actor, const Vector3f& torque, ForceMode mode = ForceMode::Force);
    void AddForceAtPosition(ActorId actor, const Vector3f& force, const Vector3f& position,
                            ForceMode mode = ForceMode::Force);

    bool IsSleeping(ActorId actor) const;
    void WakeUp(ActorId actor);

    // Shapes. A shape that can't be made is reported as an error and has no ID.
    ShapeId CreateShape(ActorId actor, const ShapeSettings& shape);
    void DestroyShape(ShapeId shape);
    size_t GetShapeCount(ActorId actor) const;
    ShapeId GetShape(ActorId actor, size_t index) const;
    ActorId GetActor(ShapeId shape) const;
    void* GetUserData(ShapeId shape) const;

    /// The shape's settings as they are now.
    const ShapeSettings& GetShape(ShapeId shape) const;
    /// False, with the shape unchanged, when the geometry can't be had.
    bool SetGeometry(ShapeId shape, const ShapeGeometry& geometry);
    void SetLocalPose(ShapeId shape, const PhysicsPose& pose);
    void SetMaterial(ShapeId shape, MaterialId material);
    void SetLayer(ShapeId shape, int layer);
    void SetTrigger(ShapeId shape, bool isTrigger, bool hitByRays);
    AABB GetBounds(ShapeId shape) const;

    // Shapes that are wheels. A positive torque or spin rolls them along their z axis.
    /// They act until they are set again.
    void SetWheelTorques(ShapeId wheel, float motor, float brake);
    /// In radians a second.
    float GetWheelSpin(ShapeId wheel) const;

    // Joints. One that can't be made is reported as an error and has no ID.
    /// Without a second actor, the joint ties the first to the world.
    JointId CreateJoint(ActorId actor, ActorId connected, const JointSettings& joint, void* userData = nullptr);
    void DestroyJoint(JointId joint);
    bool Exists(JointId joint) const;
    void* GetUserData(JointId joint) const;
    const JointSettings& GetJoint(JointId joint) const;
    /// False, with the joint unchanged, when the settings are no joint.
    bool SetJoint(JointId joint, const JointSettings& settings);

    // Queries see the poses of the last step, and only shapes of a layer whose bit is set in `layers`. Directions are
    // unit vectors; distances may be infinite.
    bool RaycastAny(const Vector3f& origin, const Vector3f& direction, float distance, uint32_t layers = ~0u) const;
    /// The nearest hit. `hit` stays as it is when there is none.
    bool Raycast(const Vector3f& origin, const Vector3f& direction, float distance, ShapeHit& hit,
                 uint32_t layers = ~0u) const;
    /// Replaces `shapes` by those that the ball reaches into.
    void OverlapSphere(const Vector3f& center, float radius, std::vector<ShapeId>& shapes, uint32_t layers = ~0u) const;

private:
    struct World;
    std::unique_ptr<World> m_World;
};

} // namespace Nuvak
