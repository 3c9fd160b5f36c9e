// Wheels must not feel how the ground is cut into triangles.

#include "Tests/Runtime/PhysicsKit/PhysicsFixture.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kRadius = 10;

struct Ride {
    const char* name;
    std::function<float(float)> height;
    float speed;
    float triangleSize;
};

void PrintTo(const Ride& ride, std::ostream* out) { *out << ride.name; }

class RollingTest : public PhysicsTest, public testing::WithParamInterface<std::tuple<Ride, bool>> {
protected:
    const Ride& ride = std::get<0>(GetParam());
    const bool isCapsule = std::get<1>(GetParam());

    /// A tyre that rolls along x, and can neither leave its track nor lean.
    ActorId AddWheel(float x) {
        ShapeSettings tyre{.geometry = SphereGeometry{kRadius}};
        if (isCapsule) {
            tyre.geometry = CapsuleGeometry{kRadius, 6};
            tyre.localPose.rotation = AxisAngleToQuaternion(Vector3f::kRight, kPi / 2);
        }
        const ActorId wheel = scene.CreateBody({{x, ride.height(x) + kRadius, 0}, {}},
                                               {.mass = 5,
                                                .angularDrag = 0,
                                                .maxAngularVelocity = 100,
                                                .freeze = kFreezePositionZ | kFreezeRotationX | kFreezeRotationY});
        scene.CreateShape(wheel, tyre);
        scene.UpdateMassFromShapes(wheel);
        scene.SetVelocity(wheel, {ride.speed, 0, 0});
        scene.SetAngularVelocity(wheel, {0, 0, -ride.speed / kRadius});
        return wheel;
    }

    /// How far the wheel's rim is from the ground as it is drawn.
    float GapBelow(const Vector3f& center) const {
        const auto pointOf = [&](float x) { return Vector3f{x, ride.height(x), center.z}; };
        float nearest = kInfinity;
        float x = std::floor(center.x / ride.triangleSize - 3) * ride.triangleSize;
        for (; x < center.x + 2 * kRadius; x += ride.triangleSize) {
            const Vector3f start = pointOf(x), along = pointOf(x + ride.triangleSize) - start;
            const float place = std::clamp(Dot(center - start, along) / along.LengthSquared(), 0.0f, 1.0f);
            nearest = std::min(nearest, Distance(center, start + along * place));
        }
        return nearest - kRadius;
    }
};

using FlatRollingTest = RollingTest;
using HillRollingTest = RollingTest;
using CrestRollingTest = RollingTest;

float Flat(float) { return 0; }
float Hills(float x) { return 20 * std::sin(x / 80); }
/// So wide that a wheel at full speed stays on them.
float WideHills(float x) { return 80 * (std::cos(x / 350) - 1); }
/// Crests and hollows, each so slight that a slow wheel stays on the ground behind a crest.
float Kinks(float x) { return std::abs(std::remainder(x, 120.0f)) * 0.02f; }
/// Straight on at first, then up a ramp.
float Ramp(float x) { return std::max(0.0f, x - 300) * 0.3f; }
/// Straight on at first, then steeply down.
float Crest(float x) { return std::min(0.0f, 60 - x) * 0.7f; }

} // namespace

TEST_P(FlatRollingTest, KeepsHeightAndSpeed) {
    AddStatic(MeshGeometry{CookGround(ride.height, -100, 2000, ride.triangleSize)});
    const ActorId wheel = AddWheel(0);
    for (int i = 0; i < 1000; ++i) {
        scene.Step(kStep);
        ASSERT_NEAR(HeightOf(wheel), kRadius, kRadius / 100) << "in step " << i;
        ASSERT_NEAR(scene.GetVelocity(wheel).x, ride.speed, ride.speed / 100) << "in step " << i;
    }
}

INSTANTIATE_TEST_SUITE_P(Tyres, FlatRollingTest,
                         testing::Combine(testing::Values(Ride{"LargeTriangles", Flat, 90, 50},
                                                          Ride{"SmallTriangles", Flat, 90, 3}),
                                          testing::Bool()));

TEST_P(HillRollingTest, FollowsTheGroundWithoutAHop) {
    AddStatic(MeshGeometry{CookGround(ride.height, -100, 2000, ride.triangleSize)});
    const ActorId wheel = AddWheel(0);
    Run(0.5f); // it starts a little in the slope
    const float inertia = isCapsule ? 0.431f : 0.4f;
    float energy = kInfinity;
    for (int i = 0; i < 800; ++i) {
        scene.Step(kStep);
        const PhysicsPose pose = scene.GetPose(wheel);
        ASSERT_NEAR(GapBelow(pose.position), 0, kRadius / 100) << "in step " << i << " at " << pose.position.x;

        // Speed may turn into height and spin, but none may come from nowhere.
        const float spin = scene.GetAngularVelocity(wheel).z;
        const float newEnergy = scene.GetVelocity(wheel).LengthSquared() / 2 +
                                inertia * kRadius * kRadius * spin * spin / 2 + 9.81f * pose.position.y;
        ASSERT_LT(newEnergy, energy * 1.005f) << "in step " << i;
        energy = std::min(energy, newEnergy);
    }
}

INSTANTIATE_TEST_SUITE_P(Tyres, HillRollingTest,
                         testing::Combine(testing::Values(Ride{"Hills", Hills, 30, 10},
                                                          Ride{"FineHills", Hills, 30, 2.5f},
                                                          Ride{"WideHills", WideHills, 90, 10},
                                                          Ride{"Kinks", Kinks, 9, 20}, Ride{"Ramp", Ramp, 90, 20}),
                                          testing::Bool()));

/// A slow wheel tips over the edge, a fast one flies off it. Neither is thrown up, held back or let in.
TEST_P(CrestRollingTest, IsNotKickedByTheEdge) {
    AddStatic(MeshGeometry{CookGround(ride.height, -100, 2000, ride.triangleSize)});
    const ActorId wheel = AddWheel(0);
    for (Vector3f position; position.x < 120;) {
        scene.Step(kStep);
        position = scene.GetPose(wheel).position;
        ASSERT_LT(position.y, kRadius * 1.01f) << "at " << position.x;
        ASSERT_GT(scene.GetVelocity(wheel).x, ride.speed * 0.99f) << "at " << position.x;
        ASSERT_GT(GapBelow(position), -kRadius / 100) << "at " << position.x;
    }
}

INSTANTIATE_TEST_SUITE_P(Tyres, CrestRollingTest,
                         testing::Combine(testing::Values(Ride{"Slow", Crest, 4, 20}, Ride{"Fast", Crest, 90, 20}),
                                          testing::Bool()));

/// The wheel reaches down to the board's underside, and is behind that without being in the board.
TEST_F(PhysicsTest, AWheelRollsOverABoardThatIsThinnerThanItsRadius) {
    AddFloor();
    AddStatic(BoxGeometry{{50, 1, 20}}, {100, 1, 0});
    const ActorId wheel = AddBody(SphereGeometry{kRadius}, {0, kRadius, 0});
    scene.SetVelocity(wheel, {30, 0, 0});
    for (int step = 0; step < 600; ++step) {
        scene.Step(kStep);
        const Vector3f position = scene.GetPose(wheel).position;
        ASSERT_GT(position.y, kRadius + (std::abs(position.x - 100) < 50 ? 2 : 0) - 0.5f) << "at " << position.x;
    }
    EXPECT_GT(scene.GetPose(wheel).position.x, 150);
}
