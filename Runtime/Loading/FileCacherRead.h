// A file on disk, read in blocks as they are needed. Only a few blocks stay in memory, and only a few files are open at
// once, however many caches there are.
#pragma once

#include "Runtime/Serialize/BlockReader.h"
#include "Runtime/Utilities/File.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace Nuvak {

class FileCacherRead final : public CacheBase {
public:
    static constexpr size_t kBlockSize = 65536;
    static constexpr size_t kKeptBlocks = 2; ///< more only while more are acquired at once
    static constexpr size_t kOpenFiles = 5;

    explicit FileCacherRead(std::string path);
    ~FileCacherRead() override;

    std::span<const std::byte> AcquireBlock(size_t index) override;
    void ReleaseBlock(size_t index) override;
    bool ReadRange(void* destination, size_t position, size_t size) override;
    size_t GetTotalSize() const override { return m_FileSize; }
    size_t GetBlockSize() const override { return kBlockSize; }
    std::string GetName() const override { return m_Path; }

private:
    struct Block {
        size_t index;
        size_t size; ///< fewer bytes than a whole block at the end of the file, or when it can't be read
        int lockCount;
        uint64_t lastUse;
        std::unique_ptr<std::byte[]> bytes;
    };

    Block& LoadBlock(size_t index);

    std::string m_Path;
    size_t m_FileSize;
    std::vector<Block> m_Blocks;
    uint64_t m_UseCount = 0;
};

} // namespace Nuvak
