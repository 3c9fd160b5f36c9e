// Figures between two clips, against a plain loop that evaluates the same curves and writes the same poses into arrays.

#include "Benchmarks/Allocations.h"
#include "Benchmarks/Pairs.h"
#include "Platform/Clock.h"
#include "Runtime/Animation/Animation.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/Utilities/Text.h"
#include "Tests/DataFolder.h"

#include <cstdlib>

using namespace Nuvak;

namespace {

constexpr int kFigures = 200, kLimbs = 5, kBonesOfLimb = 6, kBones = kLimbs * kBonesOfLimb;
constexpr int kFrames = 30;
constexpr float kFrameTime = 1.0f / 30, kWalkWeight = 0.4f;

struct Pose {
    Quaternionf rotation;
    Vector3f position;
};

std::string WriteClip(int degrees) {
    std::string text = "wrap: Loop\ncurves:";
    for (int limb = 0; limb < kLimbs; ++limb) {
        std::string path = FormatString("Limb%d", limb);
        for (int bone = 0; bone < kBonesOfLimb; ++bone, path += "/Bone") {
            std::string rotations, positions;
            for (int key = 0; key <= 8; ++key) {
                rotations += FormatString("%g: [%d, 0, %d], ", key / 8.0, bone, key % 2 * degrees);
                positions += FormatString("%g: [0, 1, %d], ", key / 8.0, key % 4);
            }
            text += "\n  " + path + ": {rotation: {" + rotations + "}, position: {" + positions + "}}";
        }
    }
    return text;
}

std::string WriteLevel() {
    std::string chain = "Bone", limbs;
    for (int bone = 2; bone < kBonesOfLimb; ++bone) chain = "Bone: {children: [" + chain + "]}";
    for (int limb = 0; limb < kLimbs; ++limb) limbs += FormatString("Limb%d: {children: [%s]}, ", limb, chain.c_str());
    std::string text = "BuildSettings: {levels: [Levels/Crowd]}\n--- # Levels/Crowd\nobjects:";
    for (int figure = 0; figure < kFigures; ++figure)
        text +=
            "\n  - Figure: {components: [Animation: {m_Animations: [Animations/Walk, Animations/Run]}], children: [" +
            limbs + "]}";
    return text;
}

float GetHeadStart(int figure) { return static_cast<float>(figure) * 0.37f; }

void PoseBare(const ClipCurves& walk, const ClipCurves& run, float time, std::span<Pose> poses) {
    for (int bone = 0; bone < kBones; ++bone) {
        const Quaternionf a = walk.rotations[bone].curve.EvaluateClamp(time),
                          b = run.rotations[bone].curve.EvaluateClamp(time);
        poses[bone].rotation = Normalize(a * kWalkWeight + b * (Dot(a, b) < 0 ? kWalkWeight - 1 : 1 - kWalkWeight));
        poses[bone].position = walk.positions[bone].curve.EvaluateClamp(time) * kWalkWeight +
                               run.positions[bone].curve.EvaluateClamp(time) * (1 - kWalkWeight);
    }
}

} // namespace

void BenchmarkAnimation() {
    const DataFolder data(WriteLevel(), {},
                          {{"Animations/Walk.clip", WriteClip(10)}, {"Animations/Run.clip", WriteClip(25)}});
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    DrivenClock clock;
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    player->RunFrame();

    const std::vector<Animation*> figures = FindAllObjects<Animation>();
    for (int i = 0; i < kFigures; ++i)
        for (const auto& [name, weight] : {std::pair{"Walk", kWalkWeight}, {"Run", 1 - kWalkWeight}}) {
            AnimationState& state = *figures[i]->GetState(name);
            state.SetEnabled(true);
            state.SetWeight(weight);
            state.SetTime(GetHeadStart(i));
        }
    const ClipCurves& walk = figures[0]->GetState("Walk")->GetClip()->GetCurves();
    const ClipCurves& run = figures[0]->GetState("Run")->GetClip()->GetCurves();

    const auto engine = [&] {
        for (int frame = 0; frame < kFrames; ++frame) {
            clock.Advance(kFrameTime);
            player->RunFrame();
        }
    };
    std::vector<Pose> poses(kFigures * kBones);
    const auto bare = [&] {
        for (int frame = 0; frame < kFrames; ++frame) {
            for (int i = 0; i < kFigures; ++i)
                PoseBare(walk, run, Repeat(GetHeadStart(i) + static_cast<float>(frame) * kFrameTime, 1.0f),
                         std::span(poses).subspan(i * kBones));
            KeepResult(poses.data());
        }
    };
    ComparePairs("30 frames of 200 figures of 30 bones, two clips", 2, 15, engine, bare);

    const size_t allocationsBefore = GetAllocationCount();
    engine();
    ReportFigure("Frame of those figures", double(GetAllocationCount() - allocationsBefore) / kFrames, "allocations");
}
