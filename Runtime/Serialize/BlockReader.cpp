#include "Runtime/Serialize/BlockReader.h"

#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

void BlockReader::ReleaseBlock() {
    if (m_HasBlock) m_Cache.ReleaseBlock(m_BlockStart / m_Cache.GetBlockSize());
}

void BlockReader::ChangeBlock(size_t position) {
    // The old block is released last, so that a block in use twice is never dropped and read again.
    const size_t index = position / m_Cache.GetBlockSize();
    const std::span<const std::byte> block = m_Cache.AcquireBlock(index);
    ReleaseBlock();
    m_Block = block;
    m_BlockStart = index * m_Cache.GetBlockSize();
    m_HasBlock = true;
}

bool BlockReader::CheckRange(size_t size) {
    if (!m_IsOutOfRange && size > GetBytesLeft()) ReportOutOfRange();
    return !m_IsOutOfRange;
}

void BlockReader::ReportOutOfRange() {
    if (m_IsOutOfRange) return;
    m_IsOutOfRange = true;
    m_BlockEnd = m_Cursor; // every later read takes the slow path, which gives zeros
    ReportMessage("The file '" + m_Cache.GetName() +
                  "' is corrupted! Remove it and launch nuvak again!\n[Position out of bounds!]");
}

void BlockReader::ReadBytesAcrossBlocks(void* destination, size_t size) {
    if (!CheckRange(size)) {
        std::memset(destination, 0, size);
        return;
    }
    auto* output = static_cast<std::byte*>(destination);
    const auto copyFromBlock = [&] {
        const size_t piece = std::min(size, static_cast<size_t>(m_BlockEnd - m_Cursor));
        std::memcpy(output, m_Cursor, piece);
        m_Cursor += piece;
        output += piece;
        size -= piece;
    };

    copyFromBlock();
    bool isReadable = true;
    if (const size_t wholeBlocks = size / m_Cache.GetBlockSize() * m_Cache.GetBlockSize()) {
        const size_t position = GetPosition();
        isReadable = m_Cache.ReadRange(output, position, wholeBlocks);
        if (isReadable) {
            output += wholeBlocks;
            size -= wholeBlocks;
            MoveTo(position + wholeBlocks);
        }
    }
    while (isReadable && size > 0) {
        MoveTo(GetPosition());
        isReadable = m_Cursor < m_BlockEnd;
        copyFromBlock();
    }
    if (!isReadable) { // the file has become shorter than it was when it was opened
        ReportOutOfRange();
        std::memset(output, 0, size);
    }
}

} // namespace Nuvak
