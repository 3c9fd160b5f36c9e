// An animation writes into the fields of a component and then awakes it, in every frame.

#include "NuvakEngine/Physics.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/Camera/Camera.h"
#include "Runtime/Dynamics/HingeJoint.h"
#include "Tests/Runtime/Dynamics/DynamicsFixture.h"
#include "Tests/TestScripts.h"

namespace {

class TouchCounter : public Script {
public:
    int Changes = 0;
    void OnCollisionEnter(Collision&) { ++Changes; }
    void OnCollisionExit(Collision&) { ++Changes; }
};

} // namespace

IMPLEMENT_SCRIPT(TouchCounter)

namespace {

class LiveAwake : public DynamicsFixture {
protected:
    /// Gives a field a value without its setter doing anything, and awakes the component.
    template <class T, class Parameter, class Value>
    static void Animate(T& component, void (T::*set)(Parameter), Value from, Value to) {
        (component.*set)(to);
        const std::vector<std::byte> fields = WriteObjectToBuffer(component);
        (component.*set)(from);
        ReadObjectFromBuffer(component, fields);
        component.Awake(kAwakeCreated);
    }
};

} // namespace

TEST_F(LiveAwake, ABodyTakesItsFieldsAndKeepsItsSpeed) {
    Start();
    Rigidbody& crate = AddCrate("Crate", {});
    crate.SetVelocity({5, 0, 0});
    Animate(crate, &Rigidbody::SetMass, 1.0f, 7.0f);
    Animate(crate, &Rigidbody::SetUseGravity, true, false);
    crate.AddForce({14, 0, 0}, ForceMode::Impulse);
    Step(10);
    EXPECT_THAT(crate.GetVelocity(), IsNear(7, 0, 0));

    Animate(crate, &Rigidbody::SetIsKinematic, false, true);
    const Vector3f place = crate.GetPosition();
    crate.AddForce({14, 0, 0}, ForceMode::Impulse);
    Step(10);
    EXPECT_THAT(crate.GetPosition(), IsNear(place, 0.001f));
}

TEST_F(LiveAwake, AJointKeepsItsZero) {
    Start("  - Door: {components: [Rigidbody: {m_UseGravity: false}, SphereCollider: {m_Radius: 5}, "
          "HingeJoint: {m_UseLimits: true, m_Limits: {min: -30, max: 30}}]}");
    for (int round = 0; round < 3; ++round) {
        for (int step = 0; step < 200; ++step) {
            Get<Rigidbody>("Door").AddTorque({30, 0, 0});
            Step();
        }
        EXPECT_NEAR(Get<Transform>("Door").GetEulerAngles().x, 30, 1);
        Get<HingeJoint>("Door").Awake(kAwakeCreated);
    }
}

TEST_F(LiveAwake, AColliderTakesItsSizeAndKeepsItsTouches) {
    RegisterTestScripts<TouchCounter>();
    Start(kFloor);
    const Ref<TouchCounter> counter = Script::AddComponent<TouchCounter>(AddCrate("Crate", {0, 10, 0}));
    RunFrames(3);
    auto& floor = Get<BoxCollider>("Floor");
    for (int i = 0; i < 5; ++i) {
        floor.Awake(kAwakeCreated);
        RunFrames();
    }
    EXPECT_EQ(counter->Changes, 1);

    EXPECT_FALSE(Physics::Raycast({2500, 10, 0}, -Vector3f::kUp));
    Animate(floor, &BoxCollider::SetSize, Vector3f{4000, 100, 4000}, Vector3f{6000, 100, 4000});
    EXPECT_TRUE(Physics::Raycast({2500, 10, 0}, -Vector3f::kUp));
}

TEST_F(LiveAwake, ACameraKeepsItsVelocity) {
    Start("  - Eye: {components: [Camera]}");
    for (int frame = 0; frame < 5; ++frame) {
        Get<Transform>("Eye").SetPosition({6.0f * frame, 0, 0});
        RunFrames();
    }
    Get<Camera>("Eye").Awake(kAwakeCreated);
    EXPECT_THAT(Get<Camera>("Eye").GetVelocity(), IsNear(30, 0, 0));
}
