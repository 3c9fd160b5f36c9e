// A packed file holds several files in one download. Numbers are four bytes, big-endian; a text ends with a zero byte:
//
//     "NuvakWeb", the stream version, two version texts, a reserved number, the size of the header,
//     the entries before the start, N, then N entries: a number, and the unpacked size at which the entry is complete;
//     from stream version 2 on, one more number
//
// Behind the header come LZMA's five bytes of properties, the unpacked size in eight bytes, little-endian, and LZMA
// data. What they unpack to begins with the directory: N, then N files: name, offset, size.
//
// All of it comes from strangers: nothing is allocated for a size or count that it only claims.
#pragma once

#include "Runtime/Utilities/File.h"
#include "Runtime/Web/DownloadCache.h"

#include <stdexcept>
#include <vector>

namespace Nuvak {

struct CompressedFileHeader {
    static constexpr std::string_view kMagic = {"NuvakWeb\0", 9};
    static constexpr size_t kLargestSize = 128 << 10;

    struct Entry {
        uint32_t value = 0;
        uint32_t end = 0;
    };

    uint32_t streamVersion = 0;
    std::string firstVersion, secondVersion;
    uint32_t reserved = 0;
    uint32_t headerSize = 0;
    uint32_t extra = 0;
    uint32_t entriesBeforeStart = 0; ///< so many must be complete before the download can be used
    std::vector<Entry> entries;
};

struct UnpackError : std::runtime_error {
    using std::runtime_error::runtime_error;
};

/// Unpacks what follows the header, piece by piece, and hands each file's bytes to the class that derives from it.
/// Belongs to one thread at a time. After an UnpackError it can only be destroyed.
class CompressedFileStream {
public:
    enum HeaderResult { kParsed, kIncomplete, kOtherFile };
    static HeaderResult ParseHeader(CompressedFileHeader& header, std::string_view bytes);

    /// A file that unpacks to more is refused.
    explicit CompressedFileStream(size_t largestSize);
    virtual ~CompressedFileStream();

    /// Unpacks one piece, and takes what it has used off `input`. False when it needs more input, or none any more.
    bool Feed(std::string_view& input);
    /// After the last input.
    void Finish();

    size_t GetDecompressedSize() const { return m_Decompressed; }
    /// Those that can be used by now.
    const std::vector<UnpackedFile>& GetFiles() const { return m_Files; }

protected:
    struct PackedFile {
        std::string name;
        size_t start = 0, end = 0;
    };

    virtual void Begin(size_t /*totalSize*/) {}
    /// Each file's bytes come in order, and the files one after the other.
    virtual void Write(const PackedFile& file, std::string_view bytes) = 0;
    virtual void EndFile(const PackedFile& file) = 0;
    virtual void End(const std::vector<PackedFile>& /*directory*/) {}

    std::vector<UnpackedFile> m_Files;

private:
    class Decoder;

    bool StartDecoder(std::string_view& input);
    void Take(std::string_view piece);
    /// False when `m_Head` doesn't hold all of it yet.
    bool ParseDirectory();
    void Distribute(std::string_view piece);

    const size_t m_LargestSize;
    std::string m_Head; // LZMA's header until that is complete, then the directory until that is
    std::unique_ptr<Decoder> m_Decoder;
    size_t m_TotalSize = 0, m_Decompressed = 0;
    bool m_HasDirectory = false;
    std::vector<PackedFile> m_Directory;
    size_t m_EndedFiles = 0;
};

/// Each file can be used as soon as it is complete.
class CompressedFileStreamMemory final : public CompressedFileStream {
public:
    using CompressedFileStream::CompressedFileStream;

private:
    void Write(const PackedFile& file, std::string_view bytes) override;
    void EndFile(const PackedFile& file) override;

    std::vector<char> m_Bytes;
};

/// Writes into a temporary folder, which becomes the entry of the cache when all is well, and goes otherwise.
class CompressedFileStreamDiskCache final : public CompressedFileStream {
public:
    CompressedFileStreamDiskCache(size_t largestSize, CachePlace place);
    ~CompressedFileStreamDiskCache() override;

private:
    void Begin(size_t totalSize) override;
    void Write(const PackedFile& file, std::string_view bytes) override;
    void EndFile(const PackedFile&) override { m_File.Close(); }
    void End(const std::vector<PackedFile>& directory) override;

    const CachePlace m_Place;
    std::string m_TempFolder;
    File m_Lock; // tells other players that the folder's writer lives
    File m_File;
};

} // namespace Nuvak
