// Scenes of the physics kit against the same bodies in plain Bullet. The kit's time includes the reports of all
// contacts and reading back all poses; Bullet's has neither.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Pairs.h"
#include "Runtime/PhysicsKit/PhysicsScene.h"

#include <btBulletDynamicsCommon.h>

#include <chrono>
#include <cmath>
#include <string>

namespace {

constexpr float kStep = 0.02f;
constexpr int kIterations = 10;

struct Box {
    Vector3f position, halfExtents;
    float mass;
};

/// Piles of 500 boxes in five layers. Each box rests on four of the layer below.
std::vector<Box> BrickPiles(int count) {
    std::vector<Box> boxes;
    for (int i = 0; i < count; ++i) {
        const int pile = i / 500, layer = i / 100 % 5;
        const float shift = layer % 2 ? 10.0f : 0.0f;
        boxes.push_back({{i % 10 * 20.5f + shift, 10 + layer * 20.0f, i / 10 % 10 * 20.5f + shift + pile * 300.0f},
                         {10, 10, 10},
                         10});
    }
    return boxes;
}

struct Link {
    int first, second;
    Vector3f anchor; ///< in the world
};

struct Figure {
    std::vector<Box> parts;
    std::vector<Link> links;
};

/// A rider with arms and legs, hung up at the head.
Figure Rider() {
    return {{{{0, 0, 0}, {4, 5, 3}, 10},
             {{0, 11, 0}, {4, 5, 3}, 10},
             {{0, 20, 0}, {3, 3, 3}, 4},
             {{8, 14, 0}, {4, 1.5f, 1.5f}, 2},
             {{16, 14, 0}, {4, 1.5f, 1.5f}, 1.5f},
             {{-8, 14, 0}, {4, 1.5f, 1.5f}, 2},
             {{-16, 14, 0}, {4, 1.5f, 1.5f}, 1.5f},
             {{3, -11, 0}, {1.5f, 5, 1.5f}, 4},
             {{3, -22, 0}, {1.5f, 5, 1.5f}, 3},
             {{-3, -11, 0}, {1.5f, 5, 1.5f}, 4},
             {{-3, -22, 0}, {1.5f, 5, 1.5f}, 3}},
            {{1, 0, {0, 5.5f, 0}},
             {2, 1, {0, 16.5f, 0}},
             {3, 1, {4, 14, 0}},
             {4, 3, {12, 14, 0}},
             {5, 1, {-4, 14, 0}},
             {6, 5, {-12, 14, 0}},
             {7, 0, {3, -5.5f, 0}},
             {8, 7, {3, -16.5f, 0}},
             {9, 0, {-3, -5.5f, 0}},
             {10, 9, {-3, -16.5f, 0}},
             {2, -1, {0, 23, 0}}}};
}

struct KitWorld {
    PhysicsScene scene;
    std::vector<ActorId> bodies;
    std::vector<PhysicsPose> poses;
    size_t reportedPoints = 0;

    explicit KitWorld(const Figure& figure, bool isAwake = true) {
        scene.settings.solverIterations = kIterations;
        if (isAwake) scene.settings.sleepVelocity = scene.settings.sleepAngularVelocity = 0;
        const ActorId ground = scene.CreateStaticActor({{0, -60, 0}, {}});
        scene.CreateShape(ground, {.geometry = BoxGeometry{{10000, 60, 10000}}});
        for (const Box& box : figure.parts) {
            const ActorId body = scene.CreateBody({box.position, {}}, {.mass = box.mass});
            scene.CreateShape(body, {.geometry = BoxGeometry{box.halfExtents}});
            scene.UpdateMassFromShapes(body);
            scene.SetContactReporting(body, ContactReporting::BeginEndAndStay);
            bodies.push_back(body);
        }
        for (const Link& link : figure.links) {
            JointSettings joint;
            joint.frames[0].anchor = link.anchor - figure.parts[link.first].position;
            joint.frames[1].anchor = link.second < 0 ? link.anchor : link.anchor - figure.parts[link.second].position;
            joint.twistMotion = joint.swing1Motion = joint.swing2Motion = JointMotion::Limited;
            joint.lowTwistLimit.limit = -0.5f;
            joint.highTwistLimit.limit = 0.5f;
            joint.swing1Limit.limit = joint.swing2Limit.limit = 0.7f;
            scene.CreateJoint(bodies[link.first], link.second < 0 ? ActorId{} : bodies[link.second], joint);
        }
        poses.resize(bodies.size());
    }

    void Step() {
        scene.Step(kStep);
        reportedPoints += scene.GetContactPoints().size();
        for (size_t i = 0; i < bodies.size(); ++i)
            if (!scene.IsSleeping(bodies[i])) poses[i] = scene.GetPose(bodies[i]);
    }
};

struct BareWorld {
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
    std::vector<std::unique_ptr<btCollisionShape>> shapes;
    std::vector<std::unique_ptr<btRigidBody>> bodies;
    std::vector<std::unique_ptr<btTypedConstraint>> joints;

    explicit BareWorld(const Figure& figure) {
        world.setGravity({0, -9.81f, 0});
        world.getSolverInfo().m_numIterations = kIterations;
        Add({{0, -60, 0}, {10000, 60, 10000}, 0});
        for (const Box& box : figure.parts) Add(box);
        for (const Link& link : figure.links) {
            const auto frame = [&](const Vector3f& origin) {
                const Vector3f anchor = link.anchor - origin;
                return btTransform(btMatrix3x3::getIdentity(), {anchor.x, anchor.y, anchor.z});
            };
            btRigidBody& first = *bodies[link.first + 1];
            btRigidBody& second = link.second < 0 ? btTypedConstraint::getFixedBody() : *bodies[link.second + 1];
            auto joint = std::make_unique<btGeneric6DofSpring2Constraint>(
                first, second, frame(figure.parts[link.first].position),
                frame(link.second < 0 ? Vector3f{} : figure.parts[link.second].position));
            joint->setLinearLowerLimit({0, 0, 0});
            joint->setLinearUpperLimit({0, 0, 0});
            joint->setAngularLowerLimit({-0.5f, -0.7f, -0.7f});
            joint->setAngularUpperLimit({0.5f, 0.7f, 0.7f});
            world.addConstraint(joint.get(), true);
            joints.push_back(std::move(joint));
        }
    }
    ~BareWorld() {
        for (auto& joint : joints) world.removeConstraint(joint.get());
        for (auto& body : bodies) world.removeRigidBody(body.get());
    }

    void Add(const Box& box) {
        const Vector3f &half = box.halfExtents, &position = box.position;
        shapes.push_back(std::make_unique<btBoxShape>(btVector3(half.x, half.y, half.z)));
        btVector3 inertia(0, 0, 0);
        if (box.mass > 0) shapes.back()->calculateLocalInertia(box.mass, inertia);
        btRigidBody::btRigidBodyConstructionInfo info(box.mass, nullptr, shapes.back().get(), inertia);
        info.m_startWorldTransform.setOrigin({position.x, position.y, position.z});
        info.m_friction = std::sqrt(0.6f);
        bodies.push_back(std::make_unique<btRigidBody>(info));
        bodies.back()->setFlags(0); // no gyroscopic forces, as in the kit
        bodies.back()->setActivationState(DISABLE_DEACTIVATION);
        world.addRigidBody(bodies.back().get());
    }

    void Step() { world.stepSimulation(kStep, 0); }
};

void CompareWithBare(const std::string& name, const Figure& figure, int warmUp, int steps) {
    KitWorld kit(figure);
    BareWorld bare(figure);
    for (int i = 0; i < warmUp; ++i) {
        kit.Step();
        bare.Step();
    }
    const auto run = [steps](auto& world) {
        for (int i = 0; i < steps; ++i) world.Step();
    };
    ComparePairs(
        name, 1.15, 31, [&] { run(kit); }, [&] { run(bare); });
    KeepResult(kit.reportedPoints);

    const size_t before = GetAllocationCount();
    run(kit);
    ReportFigure(name + ", allocations", static_cast<double>(GetAllocationCount() - before), "in its steps");
}

double MillisecondsForFrame(KitWorld& world) {
    std::vector<double> times;
    for (int frame = 0; frame < 21; ++frame) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < 10; ++i) world.Step();
        times.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    std::ranges::nth_element(times, times.begin() + 10);
    return times[10];
}

/// How many bodies ten steps in 10 ms can hold, from the time that `count` of them take.
void ReportCapacity(const char* name, int count, bool isAwake) {
    KitWorld world({BrickPiles(count), {}}, isAwake);
    for (int i = 0; i < 400; ++i) world.Step();
    ReportFigure(name, count * 10 / MillisecondsForFrame(world), "bodies");
}

} // namespace

void BenchmarkPhysicsScene() {
    CompareWithBare("Physics: 500 boxes in contact", {BrickPiles(500), {}}, 100, 5);
    CompareWithBare("Physics: a ragdoll on its joints", Rider(), 100, 200);
    ReportCapacity("Physics: moving boxes in 10 ms at ten steps", 200, true);
    ReportCapacity("Physics: resting boxes in 10 ms at ten steps", 5000, false);
}
