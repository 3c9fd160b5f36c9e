// Particles aged, coloured, moved and turned into quads, beside one plain loop over flat arrays that does the same.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Pairs.h"
#include "NuvakEngine/Particles.h"
#include "Platform/Clock.h"
#include "Runtime/Engine/Player.h"
#include "Tests/DataFolder.h"

#include <cstdlib>

using namespace Nuvak;

namespace {

constexpr size_t kCount = 20'000; // of two emitters
constexpr float kDeltaTime = 1.0f / 30, kLife = 1000;

constexpr char kContent[] = R"(
BuildSettings: {levels: [Levels/First]}
--- # Prefabs/Effect
Effect:
  components:
    - Transform: {m_LocalPosition: [0, 0, 50]}
    - EllipsoidParticleEmitter: {minEmission: 10000, maxEmission: 10000, minEnergy: 500, maxEnergy: 1000, m_OneShot: true,
                                 rndVelocity: [1, 1, 1]}
    - ParticleAnimator: {damping: 0.9, sizeGrow: 0.01, force: [0, -0.1, 0]}
    - ParticleRenderer: {m_Materials: [Builtin/Materials/Default-Particle]}
--- # Levels/First
objects: [Camera: {components: [Camera: {}]}, A: {prefab: Prefabs/Effect}, B: {prefab: Prefabs/Effect}]
)";

struct FlatParticles {
    std::vector<Vector3f> positions, velocities;
    std::vector<float> sizes, energies;
    Gradient colors;
    MinMaxAABB bounds;

    void MoveAndBuild(const Matrix4x4f& toCamera, ParticleVertex* vertex) {
        const float damping = std::pow(0.9f, kDeltaTime), growth = std::pow(1.01f, kDeltaTime);
        MinMaxAABB box;
        for (size_t i = 0; i < kCount; ++i) {
            energies[i] -= kDeltaTime;
            velocities[i] = velocities[i] * damping + Vector3f{0, -0.1f * kDeltaTime, 0};
            positions[i] += velocities[i] * kDeltaTime;
            box.Encapsulate(positions[i]);
            const float half = (sizes[i] *= growth) / 2;
            const ColorRGBA32 color = colors.Evaluate(1 - energies[i] / kLife);
            const Vector3f middle = TransformPoint3x4(toCamera, positions[i]);
            *vertex++ = {middle + Vector3f{-half, half, 0}, Vector3f::kForward, color, {0, 1}};
            *vertex++ = {middle + Vector3f{half, half, 0}, Vector3f::kForward, color, {1, 1}};
            *vertex++ = {middle + Vector3f{half, -half, 0}, Vector3f::kForward, color, {1, 0}};
            *vertex++ = {middle + Vector3f{-half, -half, 0}, Vector3f::kForward, color, {0, 0}};
        }
        bounds = box;
    }
};

} // namespace

void BenchmarkParticles() {
    if (!IsGLIdle()) return RunAgainWithGL("libidlegl.so", "Particles"); // whose allocations would count too
    const DataFolder data(kContent);
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    DrivenClock clock;
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    const auto countAllocations = [&](int frames) {
        const size_t before = GetAllocationCount();
        for (int i = 0; i < frames; ++i) {
            player->RunFrame();
            clock.Advance(kDeltaTime);
        }
        return static_cast<double>(GetAllocationCount() - before) / frames;
    };
    countAllocations(5);
    ReportFigure("Frame with 20,000 particles", countAllocations(10), "allocations");

    const std::vector<ParticleEmitter*> emitters = FindAllObjects<ParticleEmitter>();
    FlatParticles flat;
    for (ParticleEmitter* emitter : emitters)
        for (const Particle& particle : emitter->GetParticles()) {
            flat.positions.push_back(particle.position);
            flat.velocities.push_back(particle.velocity);
            flat.sizes.push_back(particle.size);
            flat.energies.push_back(particle.energy);
        }

    ParticleView view;
    KeepResult(&view);
    std::vector<ParticleVertex> vertices(kCount * 4);
    const auto engine = [&] {
        ParticleVertex* next = vertices.data();
        for (ParticleEmitter* emitter : emitters) {
            emitter->UpdateParticles(kDeltaTime);
            BuildParticleQuads(emitter->GetParticles(), {}, view, next);
            next += emitter->GetParticles().size() * 4;
        }
        KeepResult(vertices.data());
    };
    const auto plainLoop = [&] {
        flat.MoveAndBuild(view.toCamera, vertices.data());
        KeepResult(&flat);
    };
    ComparePairs("particles: move 20,000 and make their quads", 1.5, 201, engine, plainLoop);
}
