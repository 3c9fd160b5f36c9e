// A car is a body with a box, and a child for each wheel. Springs are in newtons a metre, so they must suit its weight:
//
//     - Car:
//         components:
//           - Rigidbody: {m_Mass: 1200}
//           - BoxCollider: {m_Size: [1.6, 0.6, 4]}
//           - Car: {Wheels: [Front left, Front right, Back left, Back right]}
//         children:
//           - Front left: {prefab: Prefabs/Wheel, set: {Transform.m_LocalPosition: [-0.8, -0.2, 1.3]}}
//           ...
//     Wheel:                                                                       # Content/Prefabs/Wheel.yaml
//       components:
//         - MeshFilter: {m_Mesh: Models/Wheel}
//         - MeshRenderer: {m_Materials: [Builtin/Materials/Facets]}
//         - WheelCollider:
//             m_Radius: 0.35
//             m_SuspensionDistance: 0.2
//             m_SuspensionSpring: {spring: 35000, damper: 4500, targetPosition: 0.5}
//             m_ForwardFriction: {extremumValue: 4500, asymptoteValue: 3500}      # newtons, by metres a second of slip
//             m_SidewaysFriction: {extremumValue: 4500, asymptoteValue: 3500}
//
//     void Car::Start() { GetComponent<Rigidbody>()->SetCenterOfMass({0, -0.4f, 0}); } // or it tips over in bends
//     void Car::FixedUpdate() {
//         for (int i = 0; i < 4; ++i) {
//             Wheels[i]->SetTorques(Input::GetAxis("Vertical") * 400, Input::GetKey("space") ? 1500 : 0);
//             if (i < 2) GetTransform(Wheels[i]).SetLocalEulerAngles({0, Input::GetAxis("Horizontal") * 25, 0});
//         }
//     }
//
// Its field is `ScriptArray<Ref<WheelCollider>> Wheels;`. A ray tells where a wheel touches the ground. In the air, the
// motor spins a wheel faster and faster: a script that gives gas only below 60 radians a second keeps the car's speed.
#pragma once

#include "Runtime/Dynamics/Collider.h"
#include "Runtime/Dynamics/HingeJoint.h"

namespace Nuvak {

/// A sprung wheel of the nearest body. It hangs down from its centre by up to the suspension distance and rolls along
/// the transform's z axis, so turning the transform steers it. Each setter wakes the body.
class WheelCollider : public Collider {
    DECLARE_CLASS(WheelCollider, Collider)
public:
    static void InitializeClass();

    void SetCenter(const Vector3f& center) { Change(m_Center, center); }
    void SetRadius(float radius) { Change(m_Radius, radius); }
    void SetSuspensionDistance(float distance) { Change(m_SuspensionDistance, distance); }
    /// The target is the part of the distance, from 0 to 1, by which the wheel is pressed in when the spring is slack.
    void SetSuspensionSpring(const JointSpring& spring) { Change(m_SuspensionSpring, spring); }
    void SetMass(float mass) { Change(m_Mass, std::max(mass, kMathEpsilon)); }
    void SetForwardFriction(const WheelFrictionCurve& curve) { Change(m_ForwardFriction, curve); }
    void SetSidewaysFriction(const WheelFrictionCurve& curve) { Change(m_SidewaysFriction, curve); }

    /// They aren't stored, and act until they are set again or the shape is made anew.
    void SetTorques(float motor, float brake);
    /// In radians a second, positive when it rolls forward.
    float GetSpin() const;

    void Reset() override;

private:
    std::optional<ShapeGeometry> MakeGeometry(const Transform& transform) override;
    PhysicsPose GetLocalPose() const override { return {m_Center, {}}; }
    void CreateShape() override;
    void AttachToNewBody();

    template <class T> void Change(T& field, const T& value) {
        field = value;
        UpdateShape();
    }
    void UpdateShape();

    Vector3f m_Center;
    float m_Radius = 1;
    float m_SuspensionDistance = 0.1f;
    JointSpring m_SuspensionSpring = {.spring = 1};
    float m_Mass = 1;
    WheelFrictionCurve m_ForwardFriction, m_SidewaysFriction;
    bool m_HasComplained = false; // of the body that it lacks
};

} // namespace Nuvak
