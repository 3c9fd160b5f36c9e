#pragma once

#include <atomic>
#include <cstddef>
#include <functional>

#include <pthread.h>

/// The main thread is the one that recorded itself at start-up. Before that, no thread is.
void RecordMainThread();
bool CurrentThreadIsMainThread();

/// The values are those of the loading priority that scripts set. Any other value counts as low.
enum class ThreadPriority { Low = 0, BelowNormal = 1, Normal = 2, High = 4 };

/// A thread with a stack size, a priority and a polite way to end: its function looks at IsQuitRequested.
class Thread {
public:
    Thread() = default;
    /// Reports a thread that was never joined, and joins it: its function may use what is about to be destroyed.
    ~Thread();
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;

    /// False, with a report, when the system gives no thread. A stack size of 0 means the system's own.
    bool Run(std::function<void()> function, size_t stackSize = 0);
    /// Waits for the end of the function; does nothing for a thread that never ran.
    void Join(bool requestQuit = false);

    /// From Run until the function has returned.
    bool IsRunning() const { return m_IsRunning; }
    bool IsQuitRequested() const { return m_IsQuitRequested; }
    /// For owners who have to wake the thread between the request and the Join.
    void RequestQuit() { m_IsQuitRequested = true; }

    /// Takes effect at once, or when the thread starts. The usual scheduling policy of Linux knows one priority only,
    /// so there the value is merely kept.
    void SetPriority(ThreadPriority priority);
    ThreadPriority GetPriority() const { return m_Priority; }

private:
    static void* Main(void* thread);
    void ApplyPriority();

    std::function<void()> m_Function;
    pthread_t m_Handle = {};
    bool m_IsJoinable = false;
    std::atomic<bool> m_IsRunning = false;
    std::atomic<bool> m_IsQuitRequested = false;
    std::atomic<ThreadPriority> m_Priority = ThreadPriority::Normal;
    int m_DefaultPriority = 0;
};
