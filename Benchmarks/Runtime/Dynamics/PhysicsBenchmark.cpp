// Steps of the player's physics against the same bodies in plain Bullet. The player's time includes a message to a
// script on each side of every contact, and the poses of all transforms; Bullet's has neither.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Pairs.h"
#include "NuvakEngine/Physics.h"
#include "Runtime/Dynamics/CharacterJoint.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Dynamics/PrimitiveColliders.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/Utilities/Text.h"
#include "Tests/DataFolder.h"
#include "Tests/TestScripts.h"

#include <BulletCollision/CollisionShapes/btHeightfieldTerrainShape.h>
#include <btBulletDynamicsCommon.h>

#include <chrono>
#include <cmath>
#include <cstdlib>
#include <string>

class ContactCounter : public Script {
public:
    static inline size_t points = 0;

    void OnCollisionEnter(Collision& collision) { points += collision.GetContactCount(); }
    void OnCollisionStay(Collision& collision) { points += collision.GetContactCount(); }
};
IMPLEMENT_SCRIPT(ContactCounter)

namespace {

constexpr float kStep = 0.02f;
constexpr int kIterations = 10;

struct Box {
    Vector3f position, halfExtents;
    float mass;
    bool isBall = false; ///< the one that fits into the box
};

constexpr Box kGround = {{0, -100, 0}, {10000, 60, 10000}, 0};

/// Piles of 500 boxes in five layers. Each box rests on four of the layer below.
std::vector<Box> BrickPiles(int count) {
    std::vector<Box> boxes;
    for (int i = 0; i < count; ++i) {
        const int pile = i / 500, layer = i / 100 % 5;
        const float shift = layer % 2 ? 10.0f : 0.0f;
        boxes.push_back({{i % 10 * 20.5f + shift, layer * 20.0f - 30, i / 10 % 10 * 20.5f + shift + pile * 300.0f},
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
    std::vector<int16_t> heights = {}; ///< of a terrain that takes the place of the flat ground
};

constexpr int kTerrainSide = 513;
constexpr float kTerrainCell = 10, kTerrainHeight = 100, kFullHeightSample = 32766;

/// Balls and boxes that roll and tumble into the hollows. The hills are the same with x and z exchanged.
Figure BodiesOnHills(int count) {
    const auto heightAt = [](float x, float z) { return 0.5f + 0.25f * (std::sin(x / 70) + std::sin(z / 70)); };
    Figure figure;
    for (int x = 0; x < kTerrainSide; ++x)
        for (int z = 0; z < kTerrainSide; ++z)
            figure.heights.push_back(
                static_cast<int16_t>(heightAt(x * kTerrainCell, z * kTerrainCell) * kFullHeightSample));
    for (int i = 0; i < count; ++i) {
        const float x = 300 + i % 15 * 310.0f, z = 300 + i / 15 * 310.0f;
        figure.parts.push_back({{x, heightAt(x, z) * kTerrainHeight + 18, z}, {10, 10, 10}, 10, i % 2 == 0});
    }
    return figure;
}

std::string DescribeLevel(const std::vector<int16_t>& heights) {
    if (heights.empty()) return "objects: []";
    std::string text =
        FormatString("objects: [Hills: {components: [TerrainCollider: {m_TerrainData: Models/Hills}]}]\n"
                     "--- # Models/Hills\nTerrainData:\n  m_Heightmap:\n    m_Width: %d\n    m_Height: %d\n"
                     "    m_Scale: {x: %g, y: %g, z: %g}\n    m_Heights:\n",
                     kTerrainSide, kTerrainSide, kTerrainCell, kTerrainHeight, kTerrainCell);
    for (const int16_t height : heights) text += "      - " + std::to_string(height) + "\n";
    return text;
}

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

/// Parts that are linked are children of each other, as those of a rider are.
class PlayerWorld {
public:
    explicit PlayerWorld(const Figure& figure, bool isAwake = true)
        : m_Data(FormatString("BuildSettings: {levels: [Levels/Empty]}\n"
                              "PhysicsManager: {m_SolverIterationCount: %d%s}\n"
                              "--- # Levels/Empty\n",
                              kIterations, isAwake ? ", m_SleepVelocity: 0" : "") +
                 DescribeLevel(figure.heights)),
          m_Player(Player::Start(m_Data.GetPath())) {
        if (figure.heights.empty()) Add(kGround);
        std::vector<Ref<Rigidbody>> bodies;
        for (const Box& box : figure.parts) {
            bodies.push_back(Script::AddComponent<Rigidbody>(Add(box)));
            bodies.back()->SetMass(box.mass);
            bodies.back()->SetAngularDrag(0);
            Script::AddComponent<ContactCounter>(bodies.back());
        }
        for (const Link& link : figure.links) {
            const auto joint = Script::AddComponent<CharacterJoint>(bodies[link.first]);
            joint->SetAnchor(link.anchor - figure.parts[link.first].position);
            joint->SetLowTwistLimit({.limit = RadiansToDegrees(-0.5f)});
            joint->SetHighTwistLimit({.limit = RadiansToDegrees(0.5f)});
            joint->SetSwing1Limit({.limit = RadiansToDegrees(0.7f)});
            joint->SetSwing2Limit({.limit = RadiansToDegrees(0.7f)});
            if (link.second < 0) continue;
            joint->SetConnectedBody(bodies[link.second]);
            Script::GetTransform(joint).SetParent(&Script::GetTransform(bodies[link.second]));
        }
    }

    void Step() { GetPhysicsManager().FixedStep(); }

private:
    static GameObject& Add(const Box& box) {
        GameObject& object = CreateGameObjectWithComponents("Box");
        Script::GetTransform(object).SetPosition(box.position);
        if (box.isBall)
            Script::AddComponent<SphereCollider>(object)->SetRadius(box.halfExtents.x);
        else
            Script::AddComponent<BoxCollider>(object)->SetSize(box.halfExtents * 2);
        return object;
    }

    const DataFolder m_Data;
    const std::unique_ptr<Player> m_Player;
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
        if (figure.heights.empty())
            Add(kGround);
        else
            AddTerrain(figure.heights);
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

    void AddTerrain(const std::vector<int16_t>& heights) {
        auto shape = std::make_unique<btHeightfieldTerrainShape>(
            kTerrainSide, kTerrainSide, heights.data(), kTerrainHeight / kFullHeightSample, 0, kTerrainHeight, 1, true);
        shape->setLocalScaling({kTerrainCell, 1, kTerrainCell});
        constexpr float kMiddle = (kTerrainSide - 1) * kTerrainCell / 2;
        Add(std::move(shape), {kMiddle, kTerrainHeight / 2, kMiddle}, 0);
    }

    void Add(const Box& box) {
        const Vector3f& half = box.halfExtents;
        if (box.isBall) return Add(std::make_unique<btSphereShape>(half.x), box.position, box.mass);
        Add(std::make_unique<btBoxShape>(btVector3(half.x, half.y, half.z)), box.position, box.mass);
    }

    void Add(std::unique_ptr<btCollisionShape> shape, const Vector3f& position, float mass) {
        shapes.push_back(std::move(shape));
        btVector3 inertia(0, 0, 0);
        if (mass > 0) shapes.back()->calculateLocalInertia(mass, inertia);
        btRigidBody::btRigidBodyConstructionInfo info(mass, nullptr, shapes.back().get(), inertia);
        info.m_startWorldTransform.setOrigin({position.x, position.y, position.z});
        info.m_friction = std::sqrt(0.6f);
        bodies.push_back(std::make_unique<btRigidBody>(info));
        bodies.back()->setFlags(0); // no gyroscopic forces, as in the player
        bodies.back()->setActivationState(DISABLE_DEACTIVATION);
        world.addRigidBody(bodies.back().get());
    }

    void Step() { world.stepSimulation(kStep, 0); }
};

void CompareWithBare(const std::string& name, const Figure& figure, int warmUp, int steps) {
    PlayerWorld player(figure);
    BareWorld bare(figure);
    for (int i = 0; i < warmUp; ++i) {
        player.Step();
        bare.Step();
    }
    const auto run = [steps](auto& world) {
        for (int i = 0; i < steps; ++i) world.Step();
    };
    ComparePairs(
        name, 1.1, 31, [&] { run(player); }, [&] { run(bare); });
    KeepResult(ContactCounter::points);

    const size_t before = GetAllocationCount();
    run(player);
    ReportFigure(name + ", allocations", static_cast<double>(GetAllocationCount() - before), "in its steps");
}

double MillisecondsForFrame(PlayerWorld& world) {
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
    PlayerWorld world({BrickPiles(count), {}}, isAwake);
    for (int i = 0; i < 400; ++i) world.Step();
    ReportFigure(name, count * 10 / MillisecondsForFrame(world), "bodies");
}

} // namespace

void BenchmarkPhysics() {
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    RegisterTestScripts<ContactCounter>();
    CompareWithBare("Physics: 500 boxes in contact", {BrickPiles(500), {}}, 100, 5);
    CompareWithBare("Physics: a ragdoll on its joints", Rider(), 100, 200);
    CompareWithBare("Physics: 200 bodies on a terrain", BodiesOnHills(200), 100, 5);
    ReportCapacity("Physics: moving boxes in 10 ms at ten steps", 200, true);
    ReportCapacity("Physics: resting boxes in 10 ms at ten steps", 5000, false);
}
