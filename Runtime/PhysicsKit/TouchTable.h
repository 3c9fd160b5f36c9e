// Remembers which pairs touch, so that each touch begins once and ends once.
//
// In each step, every pair that touches is seen. Those that were not are over, unless they rest. The pairs stand in one
// array in the order in which they began; a small hash table finds them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace Nuvak {

/// `Data` is what the owner keeps for each pair.
template <class Id, class Data> class TouchTable {
public:
    struct Touch {
        Id first, second;
        Data data;
        uint32_t number = 0; ///< no other touch has it while this one lasts
        uint32_t seenInStep = 0;
        bool isNew = true;
    };

    void StartStep() {
        ++m_Step;
        for (Touch& touch : m_Touches) touch.isNew = false;
    }

    /// Null for a pair that doesn't touch yet.
    Touch* See(Id first, Id second) {
        if (m_Slots.empty()) return nullptr;
        const uint32_t place = m_Slots[FindSlot(first, second)];
        if (!place) return nullptr;
        m_Touches[place - 1].seenInStep = m_Step;
        return &m_Touches[place - 1];
    }

    Touch& Begin(Id first, Id second) {
        if (m_Touches.size() * 2 >= m_Slots.size()) {
            m_Slots.resize(std::max<size_t>(64, m_Slots.size() * 2));
            FillSlots();
        }
        auto number = static_cast<uint32_t>(m_Touches.size());
        if (!m_FreeNumbers.empty()) {
            number = m_FreeNumbers.back();
            m_FreeNumbers.pop_back();
        }
        m_Touches.push_back({first, second, {}, number, m_Step});
        m_Slots[FindSlot(first, second)] = static_cast<uint32_t>(m_Touches.size());
        return m_Touches.back();
    }

    /// Forgets the pairs that were neither seen in this step nor rest, and calls `ended` for each.
    template <class Rests, class Ended> void EndStep(Rests rests, Ended ended) {
        const auto isOver = [&](const Touch& touch) {
            if (touch.seenInStep == m_Step || rests(touch.data)) return false;
            m_FreeNumbers.push_back(touch.number);
            ended(touch);
            return true;
        };
        if (std::erase_if(m_Touches, isOver) > 0) FillSlots();
    }

    std::vector<Touch>& GetTouches() { return m_Touches; }

private:
    size_t FindSlot(Id first, Id second) const {
        const uint64_t hash = (uint64_t{first.index} << 32 | second.index) * 0x9E3779B97F4A7C15u;
        const size_t mask = m_Slots.size() - 1;
        size_t slot = static_cast<size_t>(hash >> 32) & mask;
        while (m_Slots[slot]) {
            const Touch& touch = m_Touches[m_Slots[slot] - 1];
            if (touch.first == first && touch.second == second) break;
            slot = (slot + 1) & mask;
        }
        return slot;
    }
    void FillSlots() {
        std::ranges::fill(m_Slots, 0);
        for (size_t i = 0; i < m_Touches.size(); ++i)
            m_Slots[FindSlot(m_Touches[i].first, m_Touches[i].second)] = static_cast<uint32_t>(i + 1);
    }

    std::vector<Touch> m_Touches;
    std::vector<uint32_t> m_Slots; ///< a place in m_Touches plus 1, or 0; always a power of two of them
    std::vector<uint32_t> m_FreeNumbers;
    uint32_t m_Step = 0;
};

} // namespace Nuvak
