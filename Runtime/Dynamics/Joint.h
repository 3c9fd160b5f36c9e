// A joint ties the body of its game object to another body, or to the world. The two don't collide with each other.
//
// It has a frame: an anchor, an axis and a normal. The frame is fixed to both sides as they stand when the joint is
// made, so that pose is where all its angles and distances are 0. Setting the anchor or an axis fixes that part anew.
// A new scale doesn't: whoever makes a figure smaller calls Create for each of its joints, in the same frame.
// Two sides that haven't moved against each other while one of them was inactive are tied as before: under its load a
// joint gives way a little, and a rope would grow each time.
//
// The links of a chain want to weigh a tenth of what hangs on them, or more: lighter ones part a little under the load.
//
// A joint that must hold more than its break force or torque lets go, "OnJointBreak" is sent, and it is destroyed.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/PhysicsKit/PhysicsTypes.h"

#include <functional>

namespace Nuvak {

class Rigidbody;

class Joint : public Component {
    DECLARE_CLASS(Joint, Component)
public:
    /// Null for the world. While the body is inactive when the joint is made, the world takes its place.
    Checked<Rigidbody> GetConnectedBody() const;
    void SetConnectedBody(Rigidbody* body);
    // In the transform's space.
    const Vector3f& GetAnchor() const { return m_Anchor; }
    void SetAnchor(const Vector3f& anchor);
    void SetAxis(const Vector3f& axis);
    // 0 breaks in the next step, infinity never.
    void SetBreakForce(float force);
    void SetBreakTorque(float torque);

    /// Makes the joint anew, for the bodies as they stand.
    void Create();
    /// For the connected body, before it leaves the scene.
    void RememberTie();

    void Awake(AwakeMode mode) override;
    void Deactivate(DeactivateMode mode) override;
    void CheckConsistency() override;
    void ResetToDefaults() override;

protected:
    /// What the kind of joint allows. All motions are locked until then.
    virtual void Describe(JointSettings&) const {}
    /// In the transform's space. Needs to be neither of length 1 nor perpendicular to the axis.
    virtual Vector3f GetNormal(const Vector3f& axis) const { return Cross(-m_Anchor, axis); }
    /// Whether axis and normal are directions of the world instead.
    virtual bool HasWorldAxes() const { return false; }

    /// Changes the joint in the scene, if there is one. Settings outside of their ranges are refused.
    void Change(const std::function<void(JointSettings&)>& change);
    void UpdateAxes();

    /// With the limit in radians.
    static SoftJointLimit ToRadians(SoftJointLimit limit);
    /// From limits in degrees, in either order.
    static void SetTwistLimits(JointSettings& joint, const SoftJointLimit& low, const SoftJointLimit& high);

    // The fields of each kind stand between those that Transfer names and these.
    template <class TransferFunction> void TransferAnchor(TransferFunction& transfer) {
        transfer.Transfer(m_Anchor, "m_Anchor");
    }
    template <class TransferFunction> void TransferAnchorAndAxis(TransferFunction& transfer) {
        TransferAnchor(transfer);
        transfer.Transfer(m_Axis, "m_Axis");
    }
    template <class TransferFunction> void TransferBreakLimits(TransferFunction& transfer) {
        transfer.Transfer(m_BreakForce, "m_BreakForce");
        transfer.Transfer(m_BreakTorque, "m_BreakTorque");
    }

private:
    struct Tie {
        ActorId actors[2];
        JointFrame frames[2];
        JointFrame framesAtEnd[2]; ///< as they would have been if the joint had been made when it let go
    };

    void Release();
    bool IsAsRemembered(const JointFrame (&frames)[2]) const;
    bool TiesPresentBodies() const;
    void ApplySettings();
    JointSettings MakeSettings(const JointFrame& ownFrame, const JointFrame& connectedFrame) const;
    JointFrame GetFrame(int side) const;

    PPtr<Rigidbody> m_ConnectedBody;
    Vector3f m_Anchor;
    Vector3f m_Axis = Vector3f::kRight;
    float m_BreakForce = kInfinity;
    float m_BreakTorque = kInfinity;

    JointId m_Joint;
    ActorId m_Actors[2];
    Tie m_LastTie; ///< while it doesn't hold the two
    ListNode<Joint> m_ConnectedNode{*this};
};

} // namespace Nuvak
