#include "Runtime/PhysicsKit/WheelSolver.h"

#include "Runtime/PhysicsKit/BulletTypes.h"
#include "Runtime/PhysicsKit/SceneQueries.h"
#include "Runtime/Utilities/SmallVector.h"

#include <cmath>

namespace Nuvak {

namespace {

/// The part of its depth in the ground that a wheel at the end of its travel loses in a step.
constexpr float kPushOutPart = 0.2f;

/// With the sign of the slip.
float GetTyreForce(const WheelFrictionCurve& curve, float slip) {
    const float speed = std::abs(slip);
    float force = curve.asymptoteValue;
    if (speed < curve.extremumSlip) {
        const float t = speed / curve.extremumSlip;
        force = curve.extremumValue * t * (2 - t);
    } else if (speed < curve.asymptoteSlip) {
        const float t = (speed - curve.extremumSlip) / (curve.asymptoteSlip - curve.extremumSlip);
        force = Lerp(curve.extremumValue, curve.asymptoteValue, t * t * (3 - 2 * t));
    }
    return std::copysign(force * curve.stiffnessFactor, slip);
}

/// The impulse that the curve gives for the slip that is left after this very impulse. Found by halving.
template <class Slip> float FindTyreImpulse(const WheelFrictionCurve& curve, float seconds, Slip slipAfter) {
    constexpr int kHalvings = 28;
    if (slipAfter(0) == 0) return 0;
    float high = std::max(curve.extremumValue, curve.asymptoteValue) * curve.stiffnessFactor * seconds, low = -high;
    for (int i = 0; i < kHalvings; ++i) {
        const float middle = (low + high) / 2;
        (middle < GetTyreForce(curve, slipAfter(middle)) * seconds ? low : high) = middle;
    }
    return (low + high) / 2;
}

/// A direction in which a wheel pushes its body, and the ground back.
class Push {
public:
    Push() = default;
    Push(btRigidBody& body, btRigidBody& ground, const btVector3& point, const btVector3& direction)
        : m_Sides{MakeSide(body, point, direction), MakeSide(ground, point, -direction)} {
        for (const Side& side : m_Sides)
            m_Response += side.linear.dot(side.velocityChange) + side.angular.dot(side.spinChange);
    }

    float GetImpulse() const { return m_Impulse; }
    /// The velocity that an impulse of 1 gives. Zero where both sides are held.
    float GetResponse() const { return m_Response; }
    /// Of the body against the ground, as it would be without this push.
    float GetFreeVelocity() const {
        float velocity = -m_Impulse * m_Response;
        for (const Side& side : m_Sides)
            velocity +=
                side.linear.dot(side.body->getLinearVelocity()) + side.angular.dot(side.body->getAngularVelocity());
        return velocity;
    }

    void SetImpulse(float impulse) {
        if (!std::isfinite(impulse * m_Response)) return;
        const float change = impulse - std::exchange(m_Impulse, impulse);
        for (const Side& side : m_Sides) {
            if (side.body->isStaticOrKinematicObject()) continue;
            side.body->setLinearVelocity(side.body->getLinearVelocity() + side.velocityChange * change);
            side.body->setAngularVelocity(side.body->getAngularVelocity() + side.spinChange * change);
        }
    }

private:
    struct Side {
        btRigidBody* body;
        btVector3 linear, angular;
        btVector3 velocityChange, spinChange; ///< by an impulse of 1
    };
    static Side MakeSide(btRigidBody& body, const btVector3& point, const btVector3& direction) {
        const btVector3 angular = (point - body.getCenterOfMassPosition()).cross(direction);
        return {&body, direction, angular, direction * body.getLinearFactor() * body.getInvMass(),
                body.getInvInertiaTensorWorld() * angular * body.getAngularFactor()};
    }

    std::array<Side, 2> m_Sides{};
    float m_Response = 0;
    float m_Impulse = 0;
};

/// One wheel in one step.
class Wheel {
public:
    Wheel() = default;
    Wheel(ShapeRecord& shape, float seconds)
        : m_Shape(&shape), m_Geometry(&std::get<WheelGeometry>(shape.settings.geometry)), m_Seconds(seconds) {}

    /// Wakes the body when the ground has come, gone or moved, or the motor pulls.
    void FindGround(PhysicsWorld& world, float tolerance) {
        const ActorRecord& actor = *m_Shape->actor;
        const btTransform pose =
            actor.body->getWorldTransform() * ToBullet(Inverse(actor.massFrame) * m_Shape->settings.localPose);
        const float reach = m_Geometry->radius + m_Geometry->travel;
        const uint32_t layers = world.GetContactDispatcher().collidingLayers[m_Shape->settings.layer];
        ShapeHit hit;
        hit.distance = reach;
        m_Ground = FindGroundOnRay(world, actor, pose.getOrigin(), -pose.getBasis().getColumn(1), layers, hit);
        m_Compression = reach - hit.distance;

        WheelState& state = m_Shape->wheel;
        if (actor.body->isActive()) state.compression = m_Compression;
        if (std::abs(state.compression - m_Compression) > tolerance || std::abs(state.motorTorque) > state.brakeTorque)
            actor.body->activate();
        if (!m_Ground || !actor.body->isActive()) return;

        if (!m_Ground->body->isActive()) m_Ground->body->activate();
        const btVector3 point = ToBullet(hit.position), normal = ToBullet(hit.normal);
        const btVector3 forward = pose.getBasis().getColumn(0).cross(normal).safeNormalize();
        m_Suspension = Push(*actor.body, *m_Ground->body, point, normal);
        m_Forward = Push(*actor.body, *m_Ground->body, point, forward);
        m_Sideways = Push(*actor.body, *m_Ground->body, point, normal.cross(forward));
    }

    void Solve(float maxPushSpeed) {
        if (!m_Ground) return;
        Carry(maxPushSpeed);
        const bool isLoaded = m_Suspension.GetImpulse() > 0;
        m_Forward.SetImpulse(isLoaded ? FindForwardImpulse() : 0);
        m_Sideways.SetImpulse(isLoaded ? FindSidewaysImpulse() : 0);
    }

    void Finish() { m_Shape->wheel.spin = GetSpinAfter(m_Forward.GetImpulse()); }

private:
    void Carry(float maxPushSpeed) {
        const WheelGeometry& wheel = *m_Geometry;
        const float velocity = m_Suspension.GetFreeVelocity(), response = m_Suspension.GetResponse();
        if (response <= 0) return;
        const float pressed = std::min(m_Compression, wheel.travel) - wheel.restCompression * wheel.travel;
        const float resistance = (wheel.spring * m_Seconds + wheel.damper) * m_Seconds;
        const float ofSpring =
            (wheel.spring * pressed * m_Seconds - resistance * velocity) / (1 + resistance * response);

        const float depth = m_Compression - wheel.travel;
        const float leastVelocity = std::min((depth > 0 ? depth * kPushOutPart : depth) / m_Seconds, maxPushSpeed);
        m_Suspension.SetImpulse(std::max({0.0f, ofSpring, (leastVelocity - velocity) / response}));
    }

    float FindForwardImpulse() const {
        const float velocity = m_Forward.GetFreeVelocity();
        return FindTyreImpulse(m_Geometry->forward, m_Seconds, [&](float impulse) {
            return GetSpinAfter(impulse) * m_Geometry->radius - (velocity + impulse * m_Forward.GetResponse());
        });
    }

    float FindSidewaysImpulse() const {
        const float velocity = m_Sideways.GetFreeVelocity();
        return FindTyreImpulse(m_Geometry->sideways, m_Seconds,
                               [&](float impulse) { return -(velocity + impulse * m_Sideways.GetResponse()); });
    }

    /// At the end of the step, when the tyre pushes the body forward with this impulse.
    float GetSpinAfter(float impulse) const {
        const WheelState& state = m_Shape->wheel;
        const float radius = m_Geometry->radius, inertia = m_Geometry->mass * radius * radius / 2;
        const float unbraked = state.spin + (state.motorTorque * m_Seconds - impulse * radius) / inertia;
        return std::copysign(std::max(0.0f, std::abs(unbraked) - state.brakeTorque * m_Seconds / inertia), unbraked);
    }

    ShapeRecord* m_Shape = nullptr;
    const WheelGeometry* m_Geometry = nullptr;
    float m_Seconds = 0;
    const ActorRecord* m_Ground = nullptr;
    float m_Compression = 0; ///< more than the travel when the tyre is in the ground
    Push m_Suspension, m_Forward, m_Sideways;
};

} // namespace

void SolveWheels(PhysicsWorld& world, ActorRecord& actor, const PhysicsSettings& settings, float seconds) {
    SmallVector<Wheel, 8> wheels;
    for (ShapeRecord* shape : actor.wheels) wheels.push_back(Wheel(*shape, seconds));
    const bool wasAwake = actor.body->isActive();
    for (Wheel& wheel : wheels) wheel.FindGround(world, settings.touchDistance);
    if (!wasAwake) return;

    for (int i = 0; i < settings.solverIterations; ++i)
        for (Wheel& wheel : wheels) wheel.Solve(settings.maxPushSpeed);
    for (Wheel& wheel : wheels) wheel.Finish();
}

} // namespace Nuvak
