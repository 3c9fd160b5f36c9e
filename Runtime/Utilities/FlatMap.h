// A hash map for integer keys that stand in one flat array: a look-up is a hash and mostly one cache line. Keys that
// follow each other lie beside each other, since engine objects are made, stored and looked up in runs.
#pragma once

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace Nuvak {

/// `kEmptyKey` is no valid key, and never found. Adding or erasing moves entries: keep no pointers to values meanwhile.
template <class Key, class Value, Key kEmptyKey = Key(-1)> class FlatMap {
public:
    size_t GetSize() const { return m_Size; }

    /// The value of a key, or null.
    Value* Find(Key key) {
        if (m_Buckets.empty() || key == kEmptyKey) return nullptr;
        const size_t position = FindPosition(key);
        return m_Buckets[position].first == key ? &m_Buckets[position].second : nullptr;
    }
    const Value* Find(Key key) const { return const_cast<FlatMap*>(this)->Find(key); }

    /// Enters a value, unless the key has one already. Says whether it did.
    bool Insert(Key key, Value value) {
        if ((m_Size + 1) * 2 > m_Buckets.size()) Resize(m_Size + 1);
        auto& bucket = m_Buckets[FindPosition(key)];
        if (bucket.first == key) return false;
        bucket = {key, std::move(value)};
        ++m_Size;
        return true;
    }

    void Erase(Key key) {
        if (m_Buckets.empty() || key == kEmptyKey) return;
        size_t hole = FindPosition(key);
        if (m_Buckets[hole].first != key) return;
        // Later entries of the same run move up, so that no search ends early at the hole.
        const size_t mask = m_Buckets.size() - 1;
        for (size_t next = (hole + 1) & mask; m_Buckets[next].first != kEmptyKey; next = (next + 1) & mask) {
            const size_t home = Hash(m_Buckets[next].first) & mask;
            if (((next - home) & mask) < ((next - hole) & mask)) continue;
            m_Buckets[hole] = std::move(m_Buckets[next]);
            hole = next;
        }
        m_Buckets[hole] = {kEmptyKey, Value()};
        --m_Size;
        if (m_Buckets.size() > kLeastBuckets && m_Size * 8 < m_Buckets.size()) Resize(m_Size);
    }

    /// Makes room for so many entries at once.
    void Reserve(size_t size) {
        if (size * 2 > m_Buckets.size()) Resize(size);
    }

    void Clear() {
        m_Buckets.clear();
        m_Size = 0;
    }

    /// Calls `visit(key, value)` for every entry, in no useful order. The visit must not add or erase.
    template <class Visit> void ForEach(Visit visit) const {
        for (const auto& [key, value] : m_Buckets)
            if (key != kEmptyKey) visit(key, value);
    }

private:
    static constexpr size_t kLeastBuckets = 32;

    /// Keeps runs of eight keys together and scatters the runs.
    static size_t Hash(Key key) {
        const auto bits = static_cast<uint64_t>(key);
        const uint64_t run = (bits >> 3) * 0x9E3779B97F4A7C15;
        return static_cast<size_t>((run >> 32 & ~uint64_t{7}) | (bits & 7));
    }

    /// Where the key stands, or the empty bucket where it would be entered.
    size_t FindPosition(Key key) const {
        const size_t mask = m_Buckets.size() - 1;
        size_t position = Hash(key) & mask;
        while (m_Buckets[position].first != key && m_Buckets[position].first != kEmptyKey)
            position = (position + 1) & mask;
        return position;
    }

    void Resize(size_t size) {
        const size_t buckets = std::max(kLeastBuckets, std::bit_ceil(size * 2 + 1));
        auto old = std::exchange(m_Buckets, std::vector<std::pair<Key, Value>>(buckets, {kEmptyKey, Value()}));
        for (auto& [key, value] : old)
            if (key != kEmptyKey) m_Buckets[FindPosition(key)] = {key, std::move(value)};
    }

    std::vector<std::pair<Key, Value>> m_Buckets;
    size_t m_Size = 0;
};

} // namespace Nuvak
