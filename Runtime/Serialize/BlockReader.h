// Serialised data lies in a cache that hands out blocks of a fixed size. A BlockReader walks over them within the range
// of one object: values inside the current block are copied in place, others take the slow path across blocks. A read
// beyond the range gives zeros and is reported once, so damaged files can't lead anywhere else.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <utility>

namespace Nuvak {

/// Bytes that are read in blocks: a file on disk or memory.
class CacheBase {
public:
    virtual ~CacheBase() = default;

    /// The bytes of a block, which stay valid until it is released. The last block may be short; behind it are none.
    /// A block that can't be read has none either.
    virtual std::span<const std::byte> AcquireBlock(size_t index) = 0;
    virtual void ReleaseBlock(size_t) {}

    /// Copies bytes past the blocks; false when they can't be read. The caller keeps within GetTotalSize.
    virtual bool ReadRange(void* destination, size_t position, size_t size) = 0;

    virtual size_t GetTotalSize() const = 0;
    virtual size_t GetBlockSize() const = 0;
    virtual std::string GetName() const = 0;
};

/// Memory that its owner keeps for as long as the cache lives, in one block.
class MemoryCacher final : public CacheBase {
public:
    explicit MemoryCacher(std::span<const std::byte> bytes) : m_Bytes(bytes) {}

    std::span<const std::byte> AcquireBlock(size_t index) override {
        return index == 0 ? m_Bytes : std::span<const std::byte>();
    }
    bool ReadRange(void* destination, size_t position, size_t size) override {
        std::memcpy(destination, m_Bytes.data() + position, size);
        return true;
    }
    size_t GetTotalSize() const override { return m_Bytes.size(); }
    size_t GetBlockSize() const override { return SIZE_MAX; }
    std::string GetName() const override { return "MemoryStream"; }

private:
    std::span<const std::byte> m_Bytes;
};

class BlockReader {
public:
    /// Reads nothing before it has a range.
    explicit BlockReader(CacheBase& cache) : m_Cache(cache), m_TotalSize(cache.GetTotalSize()) {}
    BlockReader(CacheBase& cache, size_t start, size_t size) : BlockReader(cache) { SetRange(start, size); }
    ~BlockReader() { ReleaseBlock(); }
    BlockReader(const BlockReader&) = delete;
    BlockReader& operator=(const BlockReader&) = delete;

    /// Goes on with the bytes [start, start + size) of the cache.
    void SetRange(size_t start, size_t size) {
        m_ReadableEnd = std::min(start + size, m_TotalSize);
        m_IsOutOfRange = false;
        MoveTo(std::min(start, m_ReadableEnd));
    }

    template <class T> void Read(T& value) {
        static_assert(std::is_trivially_copyable_v<T>);
        if (static_cast<size_t>(m_BlockEnd - m_Cursor) >= sizeof(T)) [[likely]] {
            std::memcpy(&value, m_Cursor, sizeof(T));
            m_Cursor += sizeof(T);
        } else
            ReadBytesAcrossBlocks(&value, sizeof(T));
    }

    /// The same for a value that is needed at once, which then needn't pass through memory.
    template <class T> T ReadValue() {
        if (static_cast<size_t>(m_BlockEnd - m_Cursor) < sizeof(T)) [[unlikely]]
            return ReadValueAcrossBlocks<T>();
        T value;
        std::memcpy(&value, std::exchange(m_Cursor, m_Cursor + sizeof(T)), sizeof(T));
        return value;
    }

    void ReadBytes(void* destination, size_t size) {
        if (static_cast<size_t>(m_BlockEnd - m_Cursor) >= size) {
            if (size) std::memcpy(destination, m_Cursor, size);
            m_Cursor += size;
        } else
            ReadBytesAcrossBlocks(destination, size);
    }

    void Skip(size_t size) {
        if (static_cast<size_t>(m_BlockEnd - m_Cursor) >= size)
            m_Cursor += size;
        else if (CheckRange(size))
            MoveTo(GetPosition() + size);
    }

    /// Skips to the next multiple of 4, counted from the start of the cache.
    void Align() { Skip(-GetPosition() & 3); }

    size_t GetPosition() const { return m_BlockStart + static_cast<size_t>(m_Cursor - m_Block.data()); }
    size_t GetBytesLeft() const { return m_ReadableEnd - GetPosition(); }

    /// True once a read went past the range. All values from there on are zeros.
    bool IsOutOfRange() const { return m_IsOutOfRange; }

protected:
    /// For values that lie about the size of what follows: reported like a read past the end.
    void ReportOutOfRange();

private:
    bool CheckRange(size_t size);
    void MoveTo(size_t position) {
        if (position - m_BlockStart >= m_Block.size()) ChangeBlock(position);
        const size_t readable = std::min(m_Block.size(), m_ReadableEnd - m_BlockStart);
        m_BlockEnd = m_Block.data() + readable;
        m_Cursor = m_Block.data() + std::min(position - m_BlockStart, readable);
    }
    void ChangeBlock(size_t position);
    void ReleaseBlock();
    void ReadBytesAcrossBlocks(void* destination, size_t size);
    template <class T> [[gnu::noinline]] T ReadValueAcrossBlocks() {
        T value;
        ReadBytesAcrossBlocks(&value, sizeof(T));
        return value;
    }

    const std::byte* m_Cursor = nullptr;
    const std::byte* m_BlockEnd = nullptr; // of the readable part of the block
    size_t m_BlockStart = 0;               // its position in the cache
    size_t m_ReadableEnd = 0;
    std::span<const std::byte> m_Block;
    CacheBase& m_Cache;
    size_t m_TotalSize;
    bool m_HasBlock = false;
    bool m_IsOutOfRange = false;
};

} // namespace Nuvak
