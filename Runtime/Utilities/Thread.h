// What takes longer than a frame, such as the thoughts of a computer player, a script does on a thread of its own,
// which leaves the engine's objects alone. An automatic run, which Platform/Clock.h knows, waits for it, so that
// each is like the one before:
//
//     Coroutine Rival::TakeTurn() {
//         m_Thread.Run([this] { m_Move = FindMove(m_Board); });
//         while (m_Thread.IsRunning() && !ClockIsDriven()) co_yield nullptr;
//         m_Thread.Join();
//         Make(m_Move);
//     }
//     void Rival::OnDestroy() { m_Thread.Join(true); }
#pragma once

#include <atomic>
#include <cstddef>
#include <functional>

#include <pthread.h>

namespace Nuvak {

/// The main thread is the one that recorded itself at start-up. Before that, no thread is.
void RecordMainThread();
bool CurrentThreadIsMainThread();

/// A thread with a stack size and a polite way to end: its function looks at IsQuitRequested.
///
/// It has no priority. Linux schedules ordinary threads alike, and a thread that gave up its share could not take it
/// back, while the software renderer keeps every core busy.
class Thread {
public:
    Thread() = default;
    /// Reports a thread that was never joined, and joins it, since its function may use what is about to be destroyed.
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

private:
    std::function<void()> m_Function;
    pthread_t m_Handle = {};
    bool m_IsJoinable = false;
    std::atomic<bool> m_IsRunning = false;
    std::atomic<bool> m_IsQuitRequested = false;
};

} // namespace Nuvak
