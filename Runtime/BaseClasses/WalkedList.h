// A flat list whose members come and go while it is walked. Who leaves leaves an empty entry behind and isn't called
// any more; who joins is appended and waits for the next walk. So the order is always the order of joining, and a walk
// is a loop over an array.
#pragma once

#include <cstddef>
#include <utility>
#include <vector>

namespace Nuvak {

/// Where a member stands in a list. Lives inside the member, which leaves the list before it ends.
class ListPlace {
public:
    ListPlace() = default;
    ListPlace(const ListPlace&) = delete;
    ListPlace& operator=(const ListPlace&) = delete;

    bool IsTaken() const { return m_Index != kNowhere; }

private:
    template <class T> friend class WalkedList;
    static constexpr size_t kNowhere = ~size_t{0};

    size_t m_Index = kNowhere;
};

template <class T> class WalkedList {
public:
    /// Does nothing for a member that is here already.
    void Join(ListPlace& place, T member) {
        if (place.IsTaken()) return;
        place.m_Index = m_Entries.size();
        m_Entries.push_back({&place, std::move(member)});
    }

    void Leave(ListPlace& place) {
        if (!place.IsTaken()) return;
        m_Entries[std::exchange(place.m_Index, ListPlace::kNowhere)].place = nullptr;
        ++m_EmptyCount;
    }

    /// The member at a place that is taken.
    T& operator[](const ListPlace& place) { return m_Entries[place.m_Index].member; }

    bool IsEmpty() const { return m_Entries.size() == m_EmptyCount; }

    template <class Visit> void Walk(Visit visit) {
        if (m_WalkDepth == 0 && m_EmptyCount * 4 > m_Entries.size()) RemoveEmptyEntries();
        const WalkInProgress walk(m_WalkDepth);
        const size_t count = m_Entries.size();
        for (size_t i = 0; i < count; ++i)
            if (m_Entries[i].place) visit(T(m_Entries[i].member)); // a copy: joining may move the entries
    }

private:
    struct Entry {
        ListPlace* place; // null once the member has left
        T member;
    };

    struct WalkInProgress {
        explicit WalkInProgress(int& depth) : depth(depth) { ++depth; }
        ~WalkInProgress() { --depth; }
        int& depth;
    };

    void RemoveEmptyEntries() {
        std::erase_if(m_Entries, [](const Entry& entry) { return !entry.place; });
        for (size_t i = 0; i < m_Entries.size(); ++i) m_Entries[i].place->m_Index = i;
        m_EmptyCount = 0;
    }

    std::vector<Entry> m_Entries;
    size_t m_EmptyCount = 0;
    int m_WalkDepth = 0;
};

} // namespace Nuvak
