#pragma once

#include <algorithm>
#include <optional>
#include <vector>

/// Records in the order of their `Time`, and the place that playback has reached among them. Its room is set aside
/// beforehand, so recording never allocates; what doesn't fit is dropped.
template <class Record> class ReplayTrack {
public:
    /// Empties it.
    void Reset(int room) {
        m_Records.clear();
        m_Records.reserve(static_cast<size_t>(std::max(room, 0)));
        Rewind();
    }
    void Rewind() { m_Next = 0; }
    size_t GetLength() const { return m_Records.size(); }

    // Events: each is played once.

    void Add(const Record& record) {
        if (m_Records.size() < m_Records.capacity()) m_Records.push_back(record);
    }
    /// The next one that is due, or null.
    const Record* TakeDue(float time) {
        if (m_Next == m_Records.size() || m_Records[m_Next].Time > time + kRounding) return nullptr;
        return &m_Records[m_Next++];
    }

    // Samples of a state. While it doesn't change, only the first and the last are kept.

    void AddSample(const Record& sample) {
        const size_t count = m_Records.size();
        if (count >= 2 && IsSameState(sample, m_Records[count - 1]) && IsSameState(sample, m_Records[count - 2]))
            m_Records.back().Time = sample.Time;
        else
            Add(sample);
    }
    /// The state at a time, which must not go back without a Rewind. Records with a `Blend` are blended, others hold
    /// until the next. Nothing before the first.
    std::optional<Record> GetSample(float time) {
        while (TakeDue(time)) {
        }
        if (m_Next == 0) return std::nullopt;
        const Record& before = m_Records[m_Next - 1];
        if constexpr (requires { &Record::Blend; }) {
            if (m_Next < m_Records.size() && time > before.Time && !IsSameState(before, m_Records[m_Next])) {
                const Record& after = m_Records[m_Next];
                return Record::Blend(before, after, (time - before.Time) / (after.Time - before.Time));
            }
        }
        return before;
    }

private:
    static constexpr float kRounding = 0.001f; ///< times are differences of a clock that has run for long

    static bool IsSameState(Record a, const Record& b) {
        a.Time = b.Time;
        return a == b;
    }

    std::vector<Record> m_Records;
    size_t m_Next = 0;
};
