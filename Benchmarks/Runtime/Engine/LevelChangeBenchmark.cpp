// A level of 2,000 game objects, each with a script, replaces itself: the whole change, and its parts one by one.

#include "Benchmarks/Pairs.h"
#include "NuvakEngine/NuvakEngine.h"
#include "Platform/Clock.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/Loading/GarbageCollectSharedAssets.h"
#include "Tests/DataFolder.h"
#include "Tests/TestScripts.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>

class Walker : public Script {
public:
    Ref<Transform> Target;
    template <class TransferFunction> void Transfer(TransferFunction& transfer) { transfer.Transfer(Target, "Target"); }
    void Start() {}
    void Update() {}
};
IMPLEMENT_SCRIPT(Walker)

namespace {

std::string MakeContent() {
    std::string content = "BuildSettings: {levels: [Levels/Crowd]}\n--- # Levels/Crowd\nobjects:\n";
    for (int group = 0; group < 200; ++group) {
        content += "  - Group:\n      components: [Walker]\n      children:\n";
        for (int child = 0; child < 9; ++child) content += "        - Child: {components: [Walker: {Target: ..}]}\n";
    }
    return content;
}

/// The times of one step in all rounds.
struct Step {
    const char* name;
    std::vector<double> milliseconds = {};

    void Measure(const auto& work) {
        const auto start = std::chrono::steady_clock::now();
        work();
        milliseconds.push_back(
            std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    double Report() {
        std::ranges::sort(milliseconds);
        const double median = milliseconds[milliseconds.size() / 2];
        ReportFigure(name, median, "ms");
        return median;
    }
};

} // namespace

void BenchmarkLevelChanges() {
    RegisterTestScripts<Walker>();
    const DataFolder data(MakeContent());
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    std::FILE* console = GetConsoleOutputStream();
    SetConsoleOutputStream(nullptr);
    const DrivenClock clock; // which only sleeping moves
    const std::unique_ptr<Player> player = Player::Start(data.GetPath());
    PersistentManager& files = *GetPersistentManager();

    Step whole = {"Level change with 2,000 objects"};
    Step parts[] = {{"  destroying the old scene"},
                    {"  reading the file"},
                    {"  checking and awaking"},
                    {"  looking for unused assets"},
                    {"  telling of the new level"}};
    const double start = MonotonicSeconds();
    for (int round = 0; round < 101; ++round) {
        Application::LoadLevel(0);
        whole.Measure([] { GetPreloadManager().Update(); });

        parts[0].Measure(
            [] { ForEachLiving<GameObject>([](GameObject& doomed) { DestroyObjectImmediate(&doomed); }); });
        parts[1].Measure([&] {
            files.ReadFileAsNewObjects("mainData",
                                       [](int id, int) { return !IsDerivedFromClassID(id, GameManager::kClassID); });
        });
        parts[2].Measure([&] { files.IntegrateAllPendingObjects(); });
        parts[3].Measure(GarbageCollectSharedAssets);
        parts[4].Measure([] { BroadcastToActiveGameObjects("OnLevelWasLoaded", 0); });
    }
    double rest = whole.Report();
    for (Step& part : parts) rest -= part.Report();
    ReportRest("  managers, and changing between the threads", rest);
    ReportRest("  sleeping", (MonotonicSeconds() - start) * 1000);
    SetConsoleOutputStream(console);
}
