// Loads levels while frames go on, one after the other. Everything here belongs to the main thread, which hands jobs to
// the loading thread and looks after them once a frame.
//
// On a driven clock each job takes exactly one frame, however long the loading thread needs for it, so that a run
// doesn't differ from the one before.
#pragma once

#include "Runtime/Loading/LoadingThread.h"
#include "Runtime/Loading/PreloadLevelOperation.h"

#include <memory>

namespace Nuvak {

/// How much of each frame goes to what is loaded in the background.
enum LoadingPriority { kLoadingLow = 0, kLoadingBelowNormal = 1, kLoadingNormal = 2, kLoadingHigh = 4 };

class PreloadManager {
public:
    /// The manager is that of the process until it ends.
    explicit PreloadManager(LoadingHooks hooks);
    ~PreloadManager();

    /// Nothing happens before the next Update. A load that must complete now does so in that one.
    std::shared_ptr<AsyncOperation> QueueLevelLoad(const LevelPaths& paths, LevelLoadMode mode, bool mustCompleteNow);
    bool IsLoadingOrQueued() const { return m_Running || !m_Queue.empty(); }

    LoadingPriority GetLoadingPriority() const { return m_LoadingPriority; }
    void SetLoadingPriority(LoadingPriority priority) { m_LoadingPriority = priority; }

    /// Once a frame.
    void Update();
    /// Completes the load that has begun, and drops the others. Who waits for those never hears of them.
    void Stop();

private:
    using Operation = std::shared_ptr<PreloadLevelOperation>;

    void WaitForOperation(const PreloadLevelOperation& operation);
    void Advance();

    LoadingHooks m_Hooks;
    LoadingPriority m_LoadingPriority = kLoadingBelowNormal;
    std::vector<Operation> m_Queue; // in the order of asking
    Operation m_Running;
    LoadingThread m_Thread; // ends first: its job uses the running operation
};

/// While a player runs.
PreloadManager& GetPreloadManager();

} // namespace Nuvak
