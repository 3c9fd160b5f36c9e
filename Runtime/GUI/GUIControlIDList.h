#pragma once

#include <algorithm>
#include <span>
#include <vector>

namespace Nuvak {

/// The IDs of the controls of a script or a window, in the order in which they asked. Each gets the next one that was
/// made for its hint, so a control that comes or goes only shifts those of its own kind.
class GUIControlIDList {
public:
    struct Entry {
        int hint;
        int id;
    };

    void Rewind() { m_Next = 0; }

    /// Takes a new ID from the counter when none is left for the hint.
    int CalculateNextFromHintList(int hint, int& nextFreeID) {
        m_Next = Find(&Entry::hint, hint);
        if (m_Next == m_Entries.size()) m_Entries.push_back({hint, nextFreeID++});
        return m_Entries[m_Next++].id;
    }

    void SkipToControlID(int id) {
        if (const size_t found = Find(&Entry::id, id); found < m_Entries.size()) m_Next = found;
    }

    std::span<const Entry> GetEntries() const { return m_Entries; }

private:
    size_t Find(int Entry::*field, int value) const {
        return std::ranges::find(m_Entries.begin() + m_Next, m_Entries.end(), value, field) - m_Entries.begin();
    }

    std::vector<Entry> m_Entries;
    size_t m_Next = 0;
};

} // namespace Nuvak
