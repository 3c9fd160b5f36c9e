#pragma once

#include "Runtime/Utilities/Thread.h"

#include <condition_variable>
#include <functional>
#include <mutex>

namespace Nuvak {

/// Does one job at a time for the main thread, and sleeps in between. It starts with its first job.
class LoadingThread {
public:
    LoadingThread() = default;
    /// Waits for the job.
    ~LoadingThread();

    /// Only while it isn't busy. When the system gives no thread, the job is done in this call.
    void Begin(std::function<void()> job);
    /// Once this is false, all that the job wrote can be read.
    bool IsBusy();
    void Wait();

private:
    void DoJobs();

    Thread m_Thread;
    std::mutex m_Mutex;
    std::condition_variable m_Changed;
    std::function<void()> m_Job; // until it is done
};

} // namespace Nuvak
