#include "Runtime/Dynamics/CharacterJoint.h"
#include "Runtime/Dynamics/ConfigurableJoint.h"
#include "Runtime/Dynamics/FixedJoint.h"
#include "Runtime/Dynamics/HingeJoint.h"
#include "Runtime/Dynamics/SpringJoint.h"
#include "Tests/Runtime/Dynamics/DynamicsFixture.h"

using testing::ElementsAre;

namespace {

class JointTest : public DynamicsFixture {
protected:
    /// A weightless ball of mass 2 and radius 5, whose inertia is 20, tied to the world.
    Rigidbody& StartWith(const std::string& joint) {
        Start("  - Ball: {components: [Rigidbody: {m_Mass: 2, m_UseGravity: false, m_AngularDrag: 0}, "
              "SphereCollider: {m_Radius: 5}, " +
              joint + "]}");
        return Get<Rigidbody>("Ball");
    }

    static void Push(Rigidbody& body, const Vector3f& force, const Vector3f& torque, int steps = 500) {
        for (int i = 0; i < steps; ++i) {
            body.AddForce(force);
            body.AddTorque(torque);
            Step();
        }
    }

    /// The axis times the degrees.
    static Vector3f TurnOf(const Rigidbody& body) {
        const Quaternionf turn = body.GetRotation().w < 0 ? -body.GetRotation() : body.GetRotation();
        const Vector3f half = {turn.x, turn.y, turn.z};
        return NormalizeSafe(half) * RadiansToDegrees(2 * std::atan2(half.Length(), turn.w));
    }
};

} // namespace

TEST_F(JointTest, EachKindGivesWayAsFarAsItsSettingsSay) {
    const std::string character = "CharacterJoint: {m_Axis: {x: 0, z: 1}, m_SwingAxis: {x: 1, y: 0}}";
    const std::string slider = "ConfigurableJoint: {m_XMotion: 0, m_ZMotion: 0, m_AngularXMotion: 0, ";
    const struct {
        std::string joint;
        Vector3f force, torque, position, turn;
    } cases[] = {
        {"FixedJoint: {}", {90, 90, 90}, {90, 90, 90}, {}, {}},
        {"HingeJoint: {m_UseLimits: true, m_Limits: {min: 60, max: -30}}", {9, 9, 9}, {50, 50, 50}, {}, {60, 0, 0}},
        {"HingeJoint: {m_UseLimits: true, m_Limits: {min: -170, max: 5}}", {}, {-50, 0, 0}, {}, {-170, 0, 0}},
        {"HingeJoint: {m_Axis: {x: 0}, m_UseSpring: true, m_Spring: {spring: 100, damper: 80, targetPosition: 30}}",
         {},
         {100 * kPi / 4, 0, 0},
         {},
         {75, 0, 0}},
        {"HingeJoint: {m_Anchor: {x: 9}, m_Axis: {x: 0, z: 1}, m_UseLimits: true, m_Limits: {max: 90}}",
         {},
         {0, 0, 200},
         {9, -9, 0},
         {0, 0, 90}},
        {character, {}, {0, 0, 50}, {}, {0, 0, 70}},
        {character, {}, {0, 0, -50}, {}, {0, 0, -20}},
        {character, {}, {-50, 0, 0}, {}, {-40, 0, 0}},
        {character, {9, 9, 9}, {0, 50, 0}, {}, {}},
        {"CharacterJoint: {m_Swing2Limit: {limit: 10, spring: 100, damper: 80}}",
         {},
         {0, 0, 100 * kPi / 9},
         {},
         {0, 0, 30}},
        {slider + "m_YMotion: 1, m_LinearLimit: {limit: 80}}", {20, -20, 20}, {}, {0, -80, 0}, {}},
        {slider + "m_YMotion: 1, m_LinearLimit: {limit: 3, spring: 300, damper: 40}}", {0, 600, 0}, {}, {0, 5, 0}, {}},
        {slider + "m_YDrive: {mode: 1, positionSpring: 10, positionDamper: 9}, m_TargetPosition: {y: 7}}",
         {0, 10, 0},
         {},
         {0, 8, 0},
         {}},
        {slider + "m_AngularYMotion: 1, m_AngularYLimit: {limit: 120}}", {}, {0, 50, 0}, {}, {0, 120, 0}},
        {"ConfigurableJoint: {m_RotationDriveMode: 1, m_TargetRotation: [0, 50, 0], "
         "m_SlerpDrive: {mode: 1, positionSpring: 100, positionDamper: 80}}",
         {},
         {},
         {},
         {0, 50, 0}},
        {"SpringJoint: {m_Spring: 10, m_Damper: 9, m_MinDistance: 4, m_MaxDistance: 1}", {0, 0, 20}, {}, {0, 0, 6}, {}},
    };
    for (const auto& [joint, force, torque, position, turn] : cases) {
        Rigidbody& ball = StartWith(joint);
        Push(ball, force, torque);
        EXPECT_THAT(ball.GetPosition(), IsNear(position, 0.05f)) << joint;
        EXPECT_THAT(TurnOf(ball), IsNear(turn, 0.5f)) << joint;
    }
    EXPECT_THAT(TakeReports(), ElementsAre("The m_Axis of this joint has no length. [1, 0, 0] takes its place."));
}

TEST_F(JointTest, AMotorDrivesWithNoMoreThanItsForce) {
    for (const bool freeSpin : {false, true}) {
        Rigidbody& ball = StartWith("HingeJoint: {m_UseMotor: true, m_Motor: {targetVelocity: 180, force: 40, "
                                    "freeSpin: " +
                                    std::to_string(freeSpin) + "}}");
        Step(50);
        EXPECT_THAT(ball.GetAngularVelocity(), IsNear(2, 0, 0));
        Step(200);
        EXPECT_THAT(ball.GetAngularVelocity(), IsNear(kPi, 0, 0));
        ball.SetAngularVelocity({6, 0, 0});
        Step(200);
        EXPECT_THAT(ball.GetAngularVelocity(), IsNear(freeSpin ? 6 : kPi, 0, 0));
    }
}

TEST_F(JointTest, ScriptsSteerMotorsSpringsAndDrives) {
    Rigidbody& flipper = StartWith("HingeJoint: {}");
    auto& hinge = Get<HingeJoint>("Ball");
    for (const float degrees : {60.0f, -20.0f}) {
        hinge.SetSpring({.spring = 2000, .damper = 400, .targetPosition = degrees});
        Step(200);
        EXPECT_THAT(TurnOf(flipper), IsNear(degrees, 0, 0, 0.1f));
    }

    Rigidbody& crane = StartWith("HingeJoint: {}");
    for (const float degrees : {90.0f, -45.0f}) {
        Get<HingeJoint>("Ball").SetMotor({.targetVelocity = degrees, .force = 1000});
        Step(50);
        EXPECT_THAT(crane.GetAngularVelocity(), IsNear(DegreesToRadians(degrees), 0, 0));
    }

    const std::string drive = "{mode: 1, positionSpring: 2000, positionDamper: 400}";
    Rigidbody& hand = StartWith("ConfigurableJoint: {m_XDrive: " + drive + ", m_AngularXDrive: " + drive + "}");
    Get<ConfigurableJoint>("Ball").SetTargetPosition({30, 0, 0});
    Get<ConfigurableJoint>("Ball").SetTargetRotation(AxisAngleToQuaternion(Vector3f::kRight, DegreesToRadians(50)));
    Step(300);
    EXPECT_THAT(hand.GetPosition(), IsNear(30, 0, 0, 0.1f));
    EXPECT_THAT(TurnOf(hand), IsNear(50, 0, 0, 0.1f));
}

TEST_F(JointTest, ChangesReachTheJointAtOnceUnlessTheyAreOutOfRange) {
    Rigidbody& ball = StartWith("CharacterJoint: {}");
    auto& joint = Get<CharacterJoint>("Ball");
    Push(ball, {}, {50, 0, 0});
    joint.SetSwing1Limit({.limit = 200});
    EXPECT_THAT(TakeReports(), ElementsAre("The settings of a joint are outside of their ranges."));
    joint.SetHighTwistLimit({.limit = 25});
    Push(ball, {}, {50, 0, 0});
    EXPECT_THAT(TurnOf(ball), IsNear(25, 0, 0, 0.5f));

    joint.SetAxis(-Vector3f::kRight);
    Push(ball, {}, {50, 0, 0});
    EXPECT_THAT(TurnOf(ball), IsNear(45, 0, 0, 0.5f)) << "20 degrees on from where it stood";

    Rigidbody& piston = StartWith("ConfigurableJoint: {m_YMotion: 1, m_LinearLimit: {limit: 80}}");
    Get<ConfigurableJoint>("Ball").SetLinearLimit({.limit = 150});
    Push(piston, {0, 20, 0}, {});
    EXPECT_THAT(piston.GetPosition(), IsNear(0, 150, 0, 0.1f));
}

TEST_F(JointTest, BreaksWhenItMustHoldMoreThanItCan) {
    const struct {
        Vector3f force, torque;
        bool breaks;
    } cases[] = {{{95, 0, 0}, {0, 45, 0}, false}, {{105, 0, 0}, {}, true}, {{}, {0, 55, 0}, true}};
    for (const auto& [force, torque, breaks] : cases) {
        Rigidbody& ball = StartWith("FixedJoint: {m_BreakForce: 100, m_BreakTorque: 50}");
        Push(ball, force, torque, 20);
        EXPECT_EQ(ball.GetComponent<Joint>() == nullptr, breaks);
    }

    Rigidbody& ball = StartWith("FixedJoint: {}");
    Step(200);
    ASSERT_TRUE(ball.IsSleeping());
    Get<Joint>("Ball").SetBreakForce(0);
    Step();
    EXPECT_EQ(ball.GetComponent<Joint>(), nullptr);
}

TEST_F(JointTest, AChainMadeByAScriptHoldsItsLoad) {
    Start("  []", "{m_SolverIterationCount: 10}");
    Rigidbody* link = nullptr;
    for (int i = 0; i < 10; ++i) {
        Transform& transform = AddObject("Link", {10 + 20.0f * i, 0, 0});
        transform.SetLocalScale({20, 4, 4});
        Add<BoxCollider>(transform).SetSize({1.2f, 1, 1});
        auto& hinge = Add<HingeJoint>(transform);
        hinge.SetAnchor({-0.5f, 0, 0});
        hinge.SetAxis(Vector3f::kForward);
        hinge.SetConnectedBody(link);
        link = hinge.GetComponent<Rigidbody>();
        link->SetDrag(0.3f);
    }
    link->SetMass(10);
    Step(3000);
    EXPECT_THAT(link->GetPosition(), IsNear(0, -190, 0, 2));
}

TEST_F(JointTest, FindsItsConnectedBodyWheneverThatComes) {
    Start(R"(
  - Trailer: {components: [FixedJoint: {m_ConnectedBody: /Car}, Rigidbody: {}]}
  - Car: {components: [Rigidbody: {m_UseGravity: false, m_IsKinematic: true}]}
  - Loner: {components: [Rigidbody: {}, FixedJoint: {m_ConnectedBody: .}]})");
    EXPECT_THAT(TakeReports(), ElementsAre(testing::HasSubstr("is its own body, so it is tied to the world.")));
    GameObject &car = *FindGameObject("Car"), &trailer = *FindGameObject("Trailer");
    for (GameObject* object : {&car, &trailer}) object->Deactivate(kDeactivateForLevelLoad);
    trailer.Activate();
    Step(50);
    EXPECT_THAT(Get<Transform>("Trailer").GetPosition(), IsNear(0, 0, 0)) << "the world holds it";
    EXPECT_THAT(Get<Transform>("Loner").GetPosition(), IsNear(0, 0, 0));

    car.Activate();
    Step(200);
    ASSERT_TRUE(Get<Rigidbody>("Trailer").IsSleeping());
    Get<Transform>("Car").SetPosition({5, 0, 0});
    Step(50);
    EXPECT_THAT(Get<Transform>("Trailer").GetPosition(), IsNear(5, 0, 0));

    DestroyObjectImmediate(&car);
    Step(50);
    EXPECT_LT(Get<Transform>("Trailer").GetPosition().y, -4);
}

TEST_F(JointTest, ABodyThatIsActiveAgainIsTiedWhereThingsAreNow) {
    Start();
    Rigidbody& post = AddCrate("Post", {100, 0, 0});
    post.SetIsKinematic(true);
    Rigidbody& crate = AddCrate("Crate", {});
    Add<FixedJoint>(crate).SetConnectedBody(&post);
    post.GetGameObject()->Deactivate(kDeactivateByCode);
    Step(100);
    const Vector3f fallen = crate.GetPosition();
    ASSERT_LT(fallen.y, -15);
    post.GetGameObject()->Activate();
    Step(50);
    EXPECT_THAT(crate.GetPosition(), IsNear(fallen, 1.0f));
}

TEST_F(JointTest, ARopeKeepsItsLengthHoweverOftenItIsSwitchedOffAndOn) {
    Start();
    std::vector<Rigidbody*> rope = {&AddCrate("Hook", {})};
    rope[0]->SetIsKinematic(true);
    for (int i = 1; i <= 5; ++i) {
        Rigidbody& link = AddCrate("Link", {0, -30.0f * i, 0});
        auto& joint = Add<HingeJoint>(link);
        joint.SetAnchor({0, 15, 0});
        joint.SetConnectedBody(rope.back());
        rope.push_back(&link);
    }
    const Rigidbody& end = *rope.back();
    Step(200);
    const Vector3f hanging = end.GetPosition();
    for (int i = 0; i < 20; ++i) {
        for (const Rigidbody* body : rope) body->GetGameObject()->Deactivate(kDeactivateByCode);
        // Each second time a link is back before the one that it is tied to.
        std::ranges::reverse(rope);
        for (const Rigidbody* body : rope) body->GetGameObject()->Activate();
        Step(50);
    }
    EXPECT_THAT(end.GetPosition(), IsNear(hanging, 0.001f));
}

TEST_F(JointTest, ADoorThatIsSwitchedOffWhileItStandsOpenStillShuts) {
    Rigidbody& door = StartWith("HingeJoint: {m_UseLimits: true, m_Limits: {min: 0, max: 60}}");
    Push(door, {}, {50, 0, 0});
    door.GetGameObject()->Deactivate(kDeactivateByCode);
    door.GetGameObject()->Activate();
    Push(door, {}, {50, 0, 0});
    EXPECT_THAT(TurnOf(door), IsNear(Vector3f(60, 0, 0), 1));
    Push(door, {}, {-50, 0, 0});
    EXPECT_THAT(TurnOf(door), IsNear(Vector3f(), 1));
}
