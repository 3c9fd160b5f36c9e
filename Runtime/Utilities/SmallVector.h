#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace Nuvak {

/// A vector of plain values whose first few lie within it. While they fit, it costs no allocation, and reading it no
/// further cache line.
template <class T, size_t kInlineCount> class SmallVector {
public:
    using value_type = T;

    SmallVector() = default;
    ~SmallVector() { FreeElements(); }
    SmallVector(const SmallVector&) = delete;
    SmallVector& operator=(const SmallVector&) = delete;

    size_t size() const { return m_Size; }
    T* begin() { return m_Elements; }
    T* end() { return m_Elements + m_Size; }
    const T* begin() const { return m_Elements; }
    const T* end() const { return m_Elements + m_Size; }
    T& operator[](size_t index) { return m_Elements[index]; }
    const T& operator[](size_t index) const { return m_Elements[index]; }

    void reserve(size_t capacity) {
        if (capacity <= m_Capacity) return;
        T* elements = new T[capacity];
        std::copy(begin(), end(), elements);
        FreeElements();
        m_Elements = elements;
        m_Capacity = static_cast<uint32_t>(capacity);
    }
    void push_back(T value) {
        if (m_Size == m_Capacity) reserve(2 * size());
        m_Elements[m_Size++] = value;
    }
    void erase(T* element) {
        std::copy(element + 1, end(), element);
        --m_Size;
    }
    void clear() { m_Size = 0; }

private:
    void FreeElements() {
        if (m_Elements != m_Inline) delete[] m_Elements;
    }

    T* m_Elements = m_Inline;
    uint32_t m_Size = 0;
    uint32_t m_Capacity = kInlineCount;
    T m_Inline[kInlineCount];
};

} // namespace Nuvak
