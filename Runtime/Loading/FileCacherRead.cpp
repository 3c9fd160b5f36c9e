#include "Runtime/Loading/FileCacherRead.h"

#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <array>
#include <mutex>

namespace Nuvak {

namespace {

/// The files that are open, for all caches. The one that was used longest ago makes room for the next.
class OpenFileList {
public:
    /// The number of bytes read, as File::Read has it.
    size_t Read(const FileCacherRead& user, int64_t position, void* buffer, size_t size) {
        std::scoped_lock lock(m_Mutex);
        Entry* entry = std::ranges::find(m_Entries, &user, &Entry::user);
        if (entry == m_Entries.end()) {
            entry = std::ranges::min_element(m_Entries, {}, &Entry::lastUse);
            entry->file.Close();
            entry->user = nullptr;
            if (!entry->file.Open(user.GetName(), FileMode::Read, true)) {
                ReportMessage("Could not open file " + user.GetName() + " for read");
                return 0;
            }
            entry->user = &user;
        }
        entry->lastUse = ++m_UseCount;
        return entry->file.Read(position, buffer, size);
    }

    void Close(const FileCacherRead& user) {
        std::scoped_lock lock(m_Mutex);
        Entry* entry = std::ranges::find(m_Entries, &user, &Entry::user);
        if (entry == m_Entries.end()) return;
        entry->file.Close();
        entry->user = nullptr;
        entry->lastUse = 0;
    }

private:
    struct Entry {
        const FileCacherRead* user = nullptr;
        uint64_t lastUse = 0;
        File file;
    };

    std::mutex m_Mutex;
    std::array<Entry, FileCacherRead::kOpenFiles> m_Entries;
    uint64_t m_UseCount = 0;
};

OpenFileList& GetOpenFileList() {
    static auto* list = new OpenFileList; // outlives every cache with static storage
    return *list;
}

} // namespace

FileCacherRead::FileCacherRead(std::string path)
    : m_Path(std::move(path)), m_FileSize(static_cast<size_t>(GetFileSize(m_Path))) {}

FileCacherRead::~FileCacherRead() { GetOpenFileList().Close(*this); }

std::span<const std::byte> FileCacherRead::AcquireBlock(size_t index) {
    const auto cached = std::ranges::find(m_Blocks, index, &Block::index);
    Block& block = cached == m_Blocks.end() ? LoadBlock(index) : *cached;
    block.lastUse = ++m_UseCount;
    ++block.lockCount;
    return {block.bytes.get(), block.size};
}

FileCacherRead::Block& FileCacherRead::LoadBlock(size_t index) {
    Block* block = nullptr;
    if (m_Blocks.size() >= kKeptBlocks)
        for (Block& candidate : m_Blocks)
            if (candidate.lockCount == 0 && (!block || candidate.lastUse < block->lastUse)) block = &candidate;
    if (!block)
        block = &m_Blocks.emplace_back(Block{.index = 0,
                                             .size = 0,
                                             .lockCount = 0,
                                             .lastUse = 0,
                                             .bytes = std::make_unique_for_overwrite<std::byte[]>(kBlockSize)});

    const size_t start = std::min(index * kBlockSize, m_FileSize);
    const size_t size = std::min(kBlockSize, m_FileSize - start);
    block->index = index;
    block->size = size ? GetOpenFileList().Read(*this, static_cast<int64_t>(start), block->bytes.get(), size) : 0;
    return *block;
}

void FileCacherRead::ReleaseBlock(size_t index) {
    const auto block = std::ranges::find(m_Blocks, index, &Block::index);
    if (--block->lockCount == 0 && m_Blocks.size() > kKeptBlocks) m_Blocks.erase(block);
}

bool FileCacherRead::ReadRange(void* destination, size_t position, size_t size) {
    return GetOpenFileList().Read(*this, static_cast<int64_t>(position), destination, size) == size;
}

} // namespace Nuvak
