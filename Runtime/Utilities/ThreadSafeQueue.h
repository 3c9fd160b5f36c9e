// A queue between threads, first in, first out: a ring of elements under one lock.
#pragma once

#include <algorithm>
#include <condition_variable>
#include <mutex>
#include <optional>
#include <vector>

namespace Nuvak {

template <class T> class ThreadSafeQueue {
public:
    /// Without a capacity it grows as needed, and is never full.
    explicit ThreadSafeQueue(size_t capacity = 0) : m_Ring(capacity ? capacity : kFirstCapacity), m_Grows(!capacity) {}

    /// Waits while the queue is full.
    void Push(T element) {
        std::unique_lock lock(m_Mutex);
        m_NotFull.wait(lock, [&] { return HasRoom(); });
        Append(std::move(element));
    }
    bool TryPush(T element) {
        const std::lock_guard lock(m_Mutex);
        if (!HasRoom()) return false;
        Append(std::move(element));
        return true;
    }

    /// Waits while the queue is empty.
    T PopBlocking() {
        std::unique_lock lock(m_Mutex);
        m_NotEmpty.wait(lock, [&] { return m_Count > 0; });
        return TakeFirst();
    }
    std::optional<T> TryPop() {
        const std::lock_guard lock(m_Mutex);
        return m_Count > 0 ? std::optional(TakeFirst()) : std::nullopt;
    }

    size_t GetCount() const {
        const std::lock_guard lock(m_Mutex);
        return m_Count;
    }

private:
    static constexpr size_t kFirstCapacity = 32;

    bool HasRoom() const { return m_Grows || m_Count < m_Ring.size(); }

    void Append(T element) {
        if (m_Count == m_Ring.size()) {
            std::ranges::rotate(m_Ring, m_Ring.begin() + static_cast<ptrdiff_t>(m_First));
            m_First = 0;
            m_Ring.resize(2 * m_Count);
        }
        m_Ring[(m_First + m_Count++) % m_Ring.size()] = std::move(element);
        m_NotEmpty.notify_one();
    }

    T TakeFirst() {
        T element = std::move(m_Ring[m_First]);
        m_First = (m_First + 1) % m_Ring.size();
        --m_Count;
        m_NotFull.notify_one();
        return element;
    }

    mutable std::mutex m_Mutex;
    std::condition_variable m_NotEmpty, m_NotFull;
    std::vector<T> m_Ring;
    size_t m_First = 0, m_Count = 0;
    const bool m_Grows;
};

} // namespace Nuvak
