#pragma once

#include "Runtime/Serialize/FieldKinds.h"
#include "Runtime/Serialize/PointerConverter.h"

#include <algorithm>
#include <cstddef>
#include <span>

namespace Nuvak {

/// Appends the bytes of fields to a buffer.
class BinaryWriteTransfer {
public:
    static constexpr bool kIsReading = false;

    explicit BinaryWriteTransfer(std::vector<std::byte>& bytes, PointerConverter* pointers = nullptr)
        : m_Bytes(bytes), m_Pointers(pointers) {}

    template <class T> void Transfer(T& value, const char* /*name*/, uint32_t /*flags*/ = kNoTransferFlags) {
        if constexpr (kStoredAsInMemory<T> || std::same_as<T, bool> || std::is_enum_v<T>)
            Write(value);
        else if constexpr (PointerField<T>)
            Write(m_Pointers ? m_Pointers->FromInstanceID(value.GetInstanceID())
                             : SerializedPointer{.fileID = value.GetInstanceID()});
        else if constexpr (std::same_as<T, std::string>)
            WriteArray(value);
        else if constexpr (ArrayField<T>)
            WriteArray(value);
        else if constexpr (MapField<T>) {
            Write(static_cast<uint32_t>(value.size()));
            for (auto& [key, mapped] : value) {
                auto keyCopy = key; // a map's keys are constant, and Transfer functions take references
                Transfer(keyCopy, "first");
                Transfer(mapped, "second");
            }
        } else if constexpr (PairField<T>) {
            Transfer(value.first, "first");
            Transfer(value.second, "second");
        } else
            value.Transfer(*this);
    }

    /// Appends zeros up to the next multiple of 4.
    void Align() { m_Bytes.resize((m_Bytes.size() + 3) & ~size_t{3}); }

    void SetVersion(int) {}

private:
    template <class T> void Write(const T& value) {
        static_assert(std::is_trivially_copyable_v<T>);
        WriteBytes(std::as_bytes(std::span(&value, 1)));
    }

    void WriteBytes(std::span<const std::byte> bytes) {
        const size_t position = m_Bytes.size();
        m_Bytes.resize(position + bytes.size());
        std::ranges::copy(bytes, m_Bytes.begin() + static_cast<ptrdiff_t>(position));
    }

    template <class T> void WriteArray(T& array) {
        using Element = typename T::value_type;
        Write(static_cast<uint32_t>(array.size()));
        if constexpr (kStoredAsInMemory<Element>) {
            WriteBytes(std::as_bytes(std::span(array)));
            if constexpr (sizeof(Element) == 1) Align();
        } else
            for (Element& element : array) Transfer(element, "data");
    }

    std::vector<std::byte>& m_Bytes;
    PointerConverter* m_Pointers;
};

} // namespace Nuvak
