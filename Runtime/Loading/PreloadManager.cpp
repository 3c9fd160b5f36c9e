#include "Runtime/Loading/PreloadManager.h"

#include "Platform/Clock.h"
#include "Runtime/Utilities/Assert.h"

#include <algorithm>

namespace Nuvak {

static PreloadManager* preloadManager = nullptr;

PreloadManager& GetPreloadManager() { return *preloadManager; }

PreloadManager::PreloadManager(LoadingHooks hooks) : m_Hooks(hooks) { preloadManager = this; }

PreloadManager::~PreloadManager() { preloadManager = nullptr; }

static double GetSecondsPerFrame(LoadingPriority priority) {
    switch (priority) {
    case kLoadingLow: return 0.002;
    case kLoadingNormal: return 0.010;
    case kLoadingHigh: return 0.050;
    default: return 0.004;
    }
}

std::shared_ptr<AsyncOperation> PreloadManager::QueueLevelLoad(const LevelPaths& paths, LevelLoadMode mode,
                                                               bool mustCompleteNow) {
    return m_Queue.emplace_back(std::make_shared<PreloadLevelOperation>(paths, mode, mustCompleteNow));
}

void PreloadManager::Update() {
    AssertMainThread();
    if (!IsLoadingOrQueued()) return;
    if (std::ranges::any_of(m_Queue, &PreloadLevelOperation::MustCompleteNow)) {
        // A copy: what the new scripts ask for waits for the next frame, or a level that loads itself would never end.
        for (const Operation& operation : std::vector(m_Queue)) WaitForOperation(*operation);
        return;
    }
    if (ClockIsDriven()) m_Thread.Wait();
    if (m_Thread.IsBusy())
        m_Hooks.beforeIntegration(); // what has been read so far, so that not all of it falls to one frame
    else
        Advance();
}

void PreloadManager::Stop() {
    if (const Operation running = m_Running) WaitForOperation(*running);
    m_Queue.clear();
}

void PreloadManager::WaitForOperation(const PreloadLevelOperation& operation) {
    while (!operation.IsDone()) {
        m_Thread.Wait();
        Advance();
    }
}

void PreloadManager::Advance() {
    if (!m_Running) {
        const auto next = std::ranges::max_element(m_Queue, {}, &AsyncOperation::GetPriority); // the first of equals
        m_Running = *next;
        m_Queue.erase(next);
    }
    const Operation running = m_Running;
    running->Advance(m_Thread, m_Hooks, GetSecondsPerFrame(m_LoadingPriority));
    if (!running->IsDone()) return;
    m_Running = nullptr;
    running->InvokeCompletionCallback();
}

} // namespace Nuvak
