#pragma once

#include <algorithm>
#include <vector>

namespace Nuvak {

/// The IDs of the controls of a script or a window. The third control with a hint gets the third ID that was made for
/// this hint, so a control that comes or goes only shifts those of its own kind that follow it.
class GUIControlIDList {
public:
    void Rewind() {
        for (Kind& kind : m_Kinds) kind.next = 0;
    }

    /// Takes a new ID from the counter when none is left for the hint.
    int CalculateNextFromHintList(int hint, int& nextFreeID) {
        auto kind = std::ranges::find(m_Kinds, hint, &Kind::hint);
        if (kind == m_Kinds.end()) kind = m_Kinds.insert(kind, {.hint = hint});
        if (kind->next == kind->ids.size()) kind->ids.push_back(nextFreeID++);
        return kind->ids[kind->next++];
    }

    /// IDs grow in the order in which they were first asked for.
    void SkipToControlID(int id) {
        if (std::ranges::none_of(m_Kinds, [id](const Kind& kind) { return std::ranges::count(kind.ids, id) > 0; }))
            return;
        for (Kind& kind : m_Kinds)
            kind.next = std::max<size_t>(kind.next, std::ranges::lower_bound(kind.ids, id) - kind.ids.begin());
    }

    template <class Visit> void ForEach(Visit visit) const {
        for (const Kind& kind : m_Kinds) std::ranges::for_each(kind.ids, visit);
    }

private:
    struct Kind {
        int hint;
        std::vector<int> ids = {};
        size_t next = 0;
    };

    std::vector<Kind> m_Kinds; // a handful
};

} // namespace Nuvak
