#include "Runtime/Loading/LoadingThread.h"

#include "Runtime/Utilities/Assert.h"
#include "Runtime/Utilities/Sanitizers.h"

namespace Nuvak {

// The sanitisers make every frame on the stack several times as large.
#if NUVAK_SANITIZED
constexpr size_t kStackSize = 4096 * 1024;
#else
constexpr size_t kStackSize = 512 * 1024;
#endif

LoadingThread::~LoadingThread() {
    {
        const std::scoped_lock lock(m_Mutex);
        m_Thread.RequestQuit();
    }
    m_Changed.notify_all();
    m_Thread.Join();
}

void LoadingThread::Begin(std::function<void()> job) {
    assert(!IsBusy());
    if (!m_Thread.IsRunning() && !m_Thread.Run([this] { DoJobs(); }, kStackSize)) return job();
    {
        const std::scoped_lock lock(m_Mutex);
        m_Job = std::move(job);
    }
    m_Changed.notify_all();
}

bool LoadingThread::IsBusy() {
    const std::scoped_lock lock(m_Mutex);
    return static_cast<bool>(m_Job);
}

void LoadingThread::Wait() {
    std::unique_lock lock(m_Mutex);
    m_Changed.wait(lock, [this] { return !m_Job; });
}

void LoadingThread::DoJobs() {
    std::unique_lock lock(m_Mutex);
    for (;;) {
        m_Changed.wait(lock, [this] { return m_Job || m_Thread.IsQuitRequested(); });
        if (!m_Job) return;
        lock.unlock();
        m_Job();
        lock.lock();
        m_Job = nullptr;
        m_Changed.notify_all();
    }
}

} // namespace Nuvak
