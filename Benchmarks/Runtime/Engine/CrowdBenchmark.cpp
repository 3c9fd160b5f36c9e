// Crowds that scripts make, leave standing and destroy, and then twice as many: that must take twice the time, or a
// game that runs well with some hundred things stands still with some thousand.

#include "Benchmarks/Pairs.h"
#include "NuvakEngine/Physics.h"
#include "Runtime/Animation/AnimationManager.h"
#include "Runtime/Dynamics/PhysicsManager.h"
#include "Runtime/Engine/Player.h"
#include "Tests/DataFolder.h"
#include "Tests/TestScripts.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <ctime>

/// Hears of all that it touches.
class Neighbour : public Script {
public:
    static inline size_t messages = 0;

    void OnCollisionEnter(Collision&) { ++messages; }
    void OnCollisionExit(Collision&) { ++messages; }
    void OnTriggerStay(Collider&) { ++messages; }
};
IMPLEMENT_SCRIPT(Neighbour)

namespace {

constexpr int kCount = 1000, kPairs = 21;
constexpr double kBar = 3; ///< twice the time, and what the caches no longer hold; the square would be 4

// The models stand far away from their copies.
constexpr const char* kContent = R"(
BuildSettings: {levels: [Levels/Models]}
PhysicsManager: {m_SleepVelocity: 0}
--- # Levels/Models
objects:
  - Tile: {components: [BoxCollider, Transform: {m_LocalPosition: [0, 0, 1e4]}]}
  - Unit: {components: [Rigidbody: {m_UseGravity: false}, BoxCollider, Neighbour, Transform: {m_LocalPosition: [0, 0, 2e4]}]}
  - Sensor:
      components:
        - Rigidbody: {m_UseGravity: false}
        - SphereCollider: {m_IsTrigger: true}
        - Neighbour
        - Transform: {m_LocalPosition: [0, 0, 3e4]}
      children: [Body: {components: [BoxCollider: {m_Size: [0.5, 0.5, 0.5]}]}]
  - Walker:
      components:
        - Rigidbody: {m_IsKinematic: true}
        - BoxCollider
        - Animation: {m_Animation: Animations/Turn, m_Animations: [Animations/Turn], m_AnimatePhysics: true}
        - Transform: {m_LocalPosition: [0, 0, 4e4]}
  - Link: {components: [Rigidbody: {m_UseGravity: false}, FixedJoint, Transform: {m_LocalPosition: [0, 0, 5e4]}]}
)";
constexpr const char* kTurn = "wrap: Loop\ncurves: {'': {rotation: {0: [0, 0, 0], 1: [0, 90, 0]}}}";

/// That this thread has worked: others on the same machine don't count.
double WorkingMilliseconds() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) * 1e-6;
}

enum Phase { kMade, kStanding, kDestroyed, kPhaseCount };
constexpr const char* kPhaseNames[kPhaseCount] = {"made", "standing", "destroyed"};

std::array<double, kPhaseCount> TimeCrowd(const char* model, float gap, int count) {
    const Ref<GameObject> original = Script::Find(model);
    const int rowLength = static_cast<int>(std::sqrt(count));
    std::vector<Ref<GameObject>> things;
    std::array<double, kPhaseCount> times;
    const auto measure = [&](Phase phase, const auto& work) {
        const double start = WorkingMilliseconds();
        work();
        times[phase] = WorkingMilliseconds() - start;
    };
    const auto step = [] {
        GetManager<AnimationManager>()->Update();
        GetPhysicsManager().FixedStep();
    };
    measure(kMade, [&] {
        for (int i = 0; i < count; ++i) {
            const Vector3f position(static_cast<float>(i % rowLength) * gap, 0,
                                    static_cast<float>(i / rowLength) * gap);
            things.push_back(Script::Instantiate(original, position, Quaternionf::kIdentity));
            if (const Ref<Joint> joint = Script::GetComponent<FixedJoint>(things.back()); joint && i % rowLength > 0)
                joint->SetConnectedBody(Script::GetComponent<Rigidbody>(things[things.size() - 2]));
        }
        step();
    });
    measure(kStanding, [&] {
        for (int i = 0; i < 5; ++i) step();
        for (const Ref<GameObject>& thing : things) {
            const Vector3f position = Script::GetTransform(thing).GetPosition();
            KeepResult(Physics::OverlapSphere(position, 2).GetLength());
            KeepResult(Physics::Raycast(position + Vector3f::kUp * 3, {1, -0.5f, 0.3f}, 10));
        }
    });
    measure(kDestroyed, [&] {
        for (; !things.empty(); things.pop_back()) Script::DestroyImmediate(things.back());
        step();
    });
    return times;
}

void CompareSizes(const char* model, float gap) {
    std::vector<double> times[kPhaseCount], doubleTimes[kPhaseCount], ratios[kPhaseCount];
    for (int pair = -1; pair < kPairs; ++pair) {
        const auto single = TimeCrowd(model, gap, kCount), twice = TimeCrowd(model, gap, 2 * kCount);
        for (int phase = 0; phase < kPhaseCount && pair >= 0; ++phase) {
            times[phase].push_back(single[phase]);
            doubleTimes[phase].push_back(twice[phase]);
            ratios[phase].push_back(twice[phase] / single[phase]);
        }
    }
    for (int phase = 0; phase < kPhaseCount; ++phase)
        ReportRatio(std::string("Crowd: ") + model + "s, " + kPhaseNames[phase], Median(doubleTimes[phase]), "half",
                    Median(times[phase]), Median(ratios[phase]), kBar);
}

} // namespace

void BenchmarkCrowds() {
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    RegisterTestScripts<Neighbour>();
    const DataFolder data(kContent, {}, {{"Animations/Turn.clip", kTurn}});
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    CompareSizes("Tile", 1);
    CompareSizes("Unit", 0.95f);
    CompareSizes("Sensor", 0.6f);
    CompareSizes("Walker", 2);
    CompareSizes("Link", 2);
}
