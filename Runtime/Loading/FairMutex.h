#pragma once

#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace Nuvak {

/// A recursive mutex that threads get in the order in which they ask for it. So a thread with a long job can let others
/// in between two steps; an ordinary mutex would mostly come back to the thread that just gave it up.
class FairMutex {
public:
    void lock() {
        std::unique_lock lock(m_Mutex);
        if (m_Depth > 0 && m_Owner == std::this_thread::get_id()) {
            ++m_Depth;
            return;
        }
        const unsigned ticket = m_Tickets++;
        m_TurnHasChanged.wait(lock, [&] { return ticket == m_Turn; });
        m_Owner = std::this_thread::get_id();
        m_Depth = 1;
    }

    void unlock() {
        std::scoped_lock lock(m_Mutex);
        if (--m_Depth > 0) return;
        ++m_Turn;
        m_TurnHasChanged.notify_all();
    }

    /// For the holder, who must hold it once only.
    void LetOthersIn() {
        if (m_Tickets == m_Turn + 1) return;
        unlock();
        lock();
    }

private:
    std::mutex m_Mutex;
    std::condition_variable m_TurnHasChanged;
    std::atomic<unsigned> m_Tickets = 0;
    std::atomic<unsigned> m_Turn = 0;
    std::thread::id m_Owner;
    int m_Depth = 0;
};

} // namespace Nuvak
