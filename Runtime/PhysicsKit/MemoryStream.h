#pragma once

#include <algorithm>
#include <cstddef>
#include <span>
#include <vector>

namespace Nuvak {

/// Plain values in a buffer that grows, read in the order in which they were stored. A read that asks for more than is
/// left takes nothing, and gives zero or an empty array.
class MemoryStream {
public:
    template <class T> void Store(const T& value) { StoreBuffer(std::as_bytes(std::span(&value, 1))); }
    template <class T> void StoreArray(const std::vector<T>& values) {
        Store(values.size());
        StoreBuffer(std::as_bytes(std::span(values)));
    }

    template <class T> T Read() {
        T value{};
        ReadBuffer(std::as_writable_bytes(std::span(&value, 1)));
        return value;
    }
    template <class T> std::vector<T> ReadArray() {
        const auto count = Read<size_t>();
        std::vector<T> values(count <= GetBytesLeft() / sizeof(T) ? count : 0);
        ReadBuffer(std::as_writable_bytes(std::span(values)));
        return values;
    }

private:
    size_t GetBytesLeft() const { return m_Bytes.size() - m_ReadPosition; }
    void StoreBuffer(std::span<const std::byte> source) { m_Bytes.insert(m_Bytes.end(), source.begin(), source.end()); }
    void ReadBuffer(std::span<std::byte> destination) {
        if (destination.size() > GetBytesLeft()) return;
        std::copy_n(m_Bytes.data() + m_ReadPosition, destination.size(), destination.begin());
        m_ReadPosition += destination.size();
    }

    std::vector<std::byte> m_Bytes;
    size_t m_ReadPosition = 0;
};

} // namespace Nuvak
