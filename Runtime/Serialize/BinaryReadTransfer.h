#pragma once

#include "Runtime/Serialize/BlockReader.h"
#include "Runtime/Serialize/FieldKinds.h"
#include "Runtime/Serialize/PointerConverter.h"

#include <algorithm>

namespace Nuvak {

struct KeptBytes;

/// Fills fields from bytes. Counts are checked against the bytes that are left before anything is allocated.
class BinaryReadTransfer : public BlockReader {
public:
    static constexpr bool kIsReading = true;

    explicit BinaryReadTransfer(CacheBase& cache, PointerConverter* pointers = nullptr,
                                const KeptBytes* streamedData = nullptr)
        : BlockReader(cache), m_Pointers(pointers), m_StreamedData(streamedData) {}
    BinaryReadTransfer(CacheBase& cache, size_t start, size_t size) : BlockReader(cache, start, size) {}

    /// The file beside the one being read that holds what is never read as a whole, such as music. Null when there is
    /// none. A class that streams then finds the size and the position of its data there, in place of the data.
    const KeptBytes* GetStreamedData() const { return m_StreamedData; }

    template <class T> void Transfer(T& value, const char* /*name*/, uint32_t /*flags*/ = kNoTransferFlags) {
        if constexpr (kStoredAsInMemory<T>)
            Read(value);
        else if constexpr (std::same_as<T, bool>)
            value = ReadValue<uint8_t>() != 0;
        else if constexpr (std::is_enum_v<T>)
            value = static_cast<T>(ReadValue<std::underlying_type_t<T>>());
        else if constexpr (PointerField<T>)
            value.SetInstanceID(ReadPointer());
        else if constexpr (std::same_as<T, std::string>)
            ReadRawArray(value);
        else if constexpr (ArrayField<T>)
            ReadArray(value);
        else if constexpr (MapField<T>)
            ReadMap(value);
        else if constexpr (PairField<T>) {
            Transfer(value.first, "first");
            Transfer(value.second, "second");
        } else
            value.Transfer(*this);
    }

    void SetVersion(int) {}

private:
    int ReadPointer() {
        const auto pointer = ReadValue<SerializedPointer>();
        return m_Pointers ? m_Pointers->ToInstanceID(pointer) : pointer.fileID;
    }

    /// The count of an array whose elements take at least `elementSize` bytes each; 0 when so many can't follow.
    size_t ReadArraySize(size_t elementSize) {
        const auto count = ReadValue<uint32_t>();
        if (count <= GetBytesLeft() / elementSize) return count;
        ReportOutOfRange();
        return 0;
    }

    template <class T> void ReadRawArray(T& array) {
        array.resize(ReadArraySize(sizeof(typename T::value_type)));
        ReadBytes(array.data(), array.size() * sizeof(typename T::value_type));
        if constexpr (sizeof(typename T::value_type) == 1) Align();
    }

    template <class T> void ReadArray(T& array) {
        using Element = typename T::value_type;
        if constexpr (kStoredAsInMemory<Element>) {
            ReadRawArray(array);
        } else {
            const size_t count = ReadArraySize(1);
            array.clear();
            array.reserve(std::min<size_t>(count, 64)); // grows with what is really there
            for (size_t i = 0; i < count && !IsOutOfRange(); ++i) {
                array.push_back(Element{});
                Transfer(*std::prev(array.end()), "data");
            }
        }
    }

    template <class T> void ReadMap(T& map) {
        const size_t count = ReadArraySize(1);
        map.clear();
        for (size_t i = 0; i < count && !IsOutOfRange(); ++i) {
            std::pair<typename T::key_type, typename T::mapped_type> entry{};
            Transfer(entry, "data");
            map.insert(std::move(entry));
        }
    }

    PointerConverter* m_Pointers = nullptr;
    const KeptBytes* m_StreamedData = nullptr;
};

} // namespace Nuvak
