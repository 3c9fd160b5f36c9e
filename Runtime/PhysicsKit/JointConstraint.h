// A joint, as rows for the solver. Only sources of this room include it.
//
// Each step, a joint writes one row for each motion that it holds, limits or drives: a direction in which its two
// bodies may not move, or only so far. Angles are taken apart into a twist about the axis and a swing away from it, and
// each row knows exactly how its angle changes with the bodies' spins. So limits hold at any angle, and a joint that
// turns about one of its swing axes only is taken as one that twists about it: then it may turn without end.
//
// Springs and dampers are solved as a row that gives way, which stays calm however stiff they are. Each row starts from
// the impulse that it needed in the last step: chains and ragdolls then hold with few iterations.
#pragma once

#include "Runtime/PhysicsKit/PhysicsTypes.h"

#include <BulletDynamics/ConstraintSolver/btTypedConstraint.h>

#include <array>
#include <span>

namespace Nuvak {

/// The velocity along a row is linear * (v0 - v1) + angular[0] * w0 + angular[1] * w1.
struct JointRow {
    int slot; ///< the same for the same motion in each step
    btVector3 linear, angular[2];
    float velocity;     ///< wanted
    float softness = 0; ///< how much velocity the row lets through for each impulse
    float minImpulse, maxImpulse;

    /// Whether the velocity must be had at any price.
    bool IsHard() const;
};

class JointConstraint final : public btTypedConstraint {
public:
    /// The settings must live as long.
    JointConstraint(btRigidBody& first, btRigidBody& second, const JointSettings& settings);

    /// Where the joint's frames stand in the spaces of the two bodies.
    void SetFrames(const btTransform& first, const btTransform& second);

    /// Made anew for the next step.
    std::span<const JointRow> MakeRows(float seconds);

    /// The impulse to start a row from. With the whole of the last one, chains would never come to rest.
    float GuessImpulse(int slot) const { return 0.7f * m_LastImpulses[slot]; }
    void TakeImpulse(int slot, float impulse, const btVector3& linear, const btVector3& angular);
    void ForgetImpulses() { m_Impulses = {}; }

    // On the first body in the last step, the angular one about the joint's anchor.
    const btVector3& GetLinearImpulse() const { return m_LinearImpulse; }
    btVector3 GetAngularImpulse() const { return m_AngularImpulse - m_Lever.cross(m_LinearImpulse); }

    void getInfo1(btConstraintInfo1*) override {}
    void getInfo2(btConstraintInfo2*) override {}
    void setParam(int, btScalar, int) override {}
    btScalar getParam(int, int) const override { return 0; }

private:
    /// One of the joint's six motions as it is now.
    struct Coordinate {
        int slot;
        float value;
        btVector3 linear, angular[2];
    };
    struct Range {
        SoftJointLimit low, high;
    };

    void HoldPosition();
    void HoldAngles();

    Coordinate Along(int slot, const btVector3& direction, float value) const;
    Coordinate About(int slot, const btVector3& gradient, float value) const;
    float VelocityOf(const Coordinate& coordinate) const;

    JointRow& AddRow(const Coordinate& coordinate, float velocity);
    void Lock(const Coordinate& coordinate, float target);
    void Limit(const Coordinate& coordinate, const Range& range);
    void Drive(const Coordinate& coordinate, const JointDrive& drive, float target, float targetVelocity);
    void Pull(const Coordinate& coordinate, float spring, float damper, float error, float targetVelocity,
              float minForce, float maxForce);

    const JointSettings& m_Settings;
    btTransform m_LocalFrames[2];
    btTransform m_Frames[2]; ///< in the world
    float m_Seconds = 0;
    std::array<JointRow, 16> m_Rows;
    size_t m_RowCount = 0;

    std::array<float, 16> m_Impulses{}, m_LastImpulses{}; ///< by slot
    btVector3 m_LinearImpulse{0, 0, 0}, m_AngularImpulse{0, 0, 0};
    btVector3 m_Lever{0, 0, 0}; ///< from the first body's centre to the anchor
};

} // namespace Nuvak
