// What explosions add to a frame, seen from as near as the ride's camera comes. The first one of a driver without
// a cache stands beside a later one: it must not wait for programs to be compiled.

#include "Benchmarks/Pairs.h"
#include "Game/Explosions/ExplosionController.h"
#include "Platform/Clock.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/GfxDevice/GL.h"
#include "Tests/Game/Explosions/EffectsFolder.h"

#include <cstdlib>

namespace {

constexpr int kMineCount = 10;

std::string DescribeObjects() {
    std::string objects = R"(
  - Camera:
      tag: MainCamera
      components: [Transform: {m_LocalPosition: [0, 60, -300]}, Camera: {}]
      children: [Warm-up: {prefab: Prefabs/Effects/WarmUp}]
  - Sun: {components: [Light: {m_Type: 1}]}
  - Dynamite: {prefab: Prefabs/Effects/DynamiteExplosion, set: {Transform.m_LocalScale: [50, 50, 50]}}
)";
    for (int i = 0; i < kMineCount; ++i)
        objects += "  - Mine" + std::to_string(i) + ": {prefab: Prefabs/Effects/MineExplosion, " +
                   "set: {Transform.m_LocalPosition: [" + std::to_string(i * 50 - 225) + ", 0, 0]}}\n";
    return objects;
}

void Explode(const std::string& name) { Script::GetComponent<ExplosionController>(Script::Find(name))->Explode(); }

} // namespace

void BenchmarkExplosions() {
    const DataFolder data = MakeEffectsFolder(DescribeObjects(), 1024);
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    setenv("MESA_SHADER_CACHE_DISABLE", "true", true);
    setenv("LP_NUM_THREADS", "2", true);
    DrivenClock clock;
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    const auto timeLongestFrame = [&](const std::function<void()>& begin) {
        constexpr int kFrames = 75; // until all is over
        double longest = 0;
        for (int frame = 0; frame < kFrames; ++frame) {
            longest = std::max(longest, MillisecondsOf([&] {
                                   if (frame == 0) begin();
                                   player->RunFrame();
                                   glFinish();
                               }));
            clock.Advance(1.0 / 30);
        }
        return longest;
    };
    const auto explodeMines = [] {
        for (int i = 0; i < kMineCount; ++i) Explode("Mine" + std::to_string(i));
    };
    ReportFigure("Longest frame of the warm-up", timeLongestFrame([] {}), "ms");
    ReportFigure("Longest frame without an explosion", timeLongestFrame([] {}), "ms");
    ReportFigure("Longest frame of the first dynamite", timeLongestFrame([] { Explode("Dynamite"); }), "ms");
    ReportFigure("Longest frame of the second dynamite", timeLongestFrame([] { Explode("Dynamite"); }), "ms");
    ReportFigure("Longest frame of one mine", timeLongestFrame([] { Explode("Mine5"); }), "ms");
    ReportFigure("Longest frame of ten mines at once", timeLongestFrame(explodeMines), "ms");
}
