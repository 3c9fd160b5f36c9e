#include "Runtime/Web/CompressedFileStream.h"

#include "Runtime/Utilities/ConsoleTrace.h"
#include "Runtime/Utilities/Path.h"

#include <lzma.h>

#include <algorithm>
#include <cstdio>
#include <utility>

namespace Nuvak {

namespace {

constexpr size_t kPropertiesSize = 5, kLZMAHeaderSize = 13;
constexpr size_t kPieceSize = 256 << 10;
constexpr size_t kLargestDirectory = kPieceSize;

constexpr const char* kBadProperties = "Invalid Nuvak Web File (Couldn't Decode Properties).";
constexpr const char* kBadData = "Invalid Nuvak Web File (Decompression Failure).";
constexpr const char* kBadDirectory = "Invalid Nuvak Web File (Can't read Directory).";
constexpr const char* kCannotWrite = "Couldn't write to cache file!";

/// Takes values off the front of some bytes. False when they end before the value does.
struct FieldReader {
    std::string_view rest;

    bool Read(uint32_t& number) {
        if (rest.size() < sizeof number) return false;
        number = 0;
        for (const char byte : rest.substr(0, sizeof number)) number = number << 8 | static_cast<uint8_t>(byte);
        rest.remove_prefix(sizeof number);
        return true;
    }
    bool Read(std::string& text) {
        const size_t end = rest.find('\0');
        if (end == rest.npos) return false;
        text = rest.substr(0, end);
        rest.remove_prefix(end + 1);
        return true;
    }
    template <class... Values> bool ReadAll(Values&... values) { return (Read(values) && ...); }
};

uint32_t ReadLittleEndian(std::string_view bytes) {
    uint32_t number = 0;
    for (size_t i = sizeof number; i-- > 0;) number = number << 8 | static_cast<uint8_t>(bytes[i]);
    return number;
}

} // namespace

CompressedFileStream::HeaderResult CompressedFileStream::ParseHeader(CompressedFileHeader& header,
                                                                     std::string_view bytes) {
    FieldReader reader = {bytes};
    if (std::string magic; !reader.Read(magic)) return kIncomplete;
    if (!bytes.starts_with(CompressedFileHeader::kMagic)) return kOtherFile;

    uint32_t count = 0;
    if (!reader.ReadAll(header.streamVersion, header.firstVersion, header.secondVersion, header.reserved,
                        header.headerSize) ||
        bytes.size() < header.headerSize || !reader.ReadAll(header.entriesBeforeStart, count))
        return kIncomplete;
    if (header.entriesBeforeStart > count) return kOtherFile;
    if (count > reader.rest.size() / sizeof(CompressedFileHeader::Entry)) return kIncomplete;

    header.entries.resize(count);
    for (CompressedFileHeader::Entry& entry : header.entries) reader.ReadAll(entry.value, entry.end);
    header.extra = 0;
    return header.streamVersion < 2 || reader.Read(header.extra) ? kParsed : kIncomplete;
}

class CompressedFileStream::Decoder {
public:
    Decoder(std::string_view properties, size_t totalSize) : m_Piece(std::min(totalSize, kPieceSize)) {
        lzma_filter filters[] = {{LZMA_FILTER_LZMA1, nullptr}, {LZMA_VLI_UNKNOWN, nullptr}};
        const auto* bytes = reinterpret_cast<const uint8_t*>(properties.data());
        if (lzma_properties_decode(filters, nullptr, bytes, properties.size()) != LZMA_OK)
            throw UnpackError(kBadProperties);
        // No match reaches back further than the data do, whatever window the file asks for.
        uint32_t& window = static_cast<lzma_options_lzma*>(filters[0].options)->dict_size;
        window = static_cast<uint32_t>(std::min<size_t>(window, totalSize));
        const lzma_ret result = lzma_raw_decoder(&m_Stream, filters);
        lzma_filters_free(filters, nullptr);
        if (result != LZMA_OK) throw UnpackError(kBadProperties);
    }
    ~Decoder() { lzma_end(&m_Stream); }

    /// Empty when the input is used up, or the data say that they end.
    std::string_view Decode(std::string_view& input, size_t mostBytes) {
        m_Stream.next_in = reinterpret_cast<const uint8_t*>(input.data());
        m_Stream.avail_in = input.size();
        m_Stream.next_out = reinterpret_cast<uint8_t*>(m_Piece.data());
        m_Stream.avail_out = std::min(mostBytes, m_Piece.size());
        const uint64_t before = m_Stream.total_out;
        const lzma_ret result = lzma_code(&m_Stream, LZMA_RUN);
        const size_t count = m_Stream.total_out - before;
        // What follows the last byte doesn't count, though the decoder may have looked at it.
        const bool isWell = result == LZMA_OK || result == LZMA_STREAM_END || result == LZMA_BUF_ERROR;
        if (!isWell && count < mostBytes) throw UnpackError(kBadData);
        input.remove_prefix(input.size() - m_Stream.avail_in);
        return {m_Piece.data(), count};
    }

private:
    lzma_stream m_Stream = LZMA_STREAM_INIT;
    std::vector<char> m_Piece;
};

CompressedFileStream::CompressedFileStream(size_t largestSize) : m_LargestSize(largestSize) {}
CompressedFileStream::~CompressedFileStream() = default;

bool CompressedFileStream::Feed(std::string_view& input) {
    if (!m_Decoder && !StartDecoder(input)) return false;
    if (m_Decompressed == m_TotalSize) return false;
    const std::string_view piece = m_Decoder->Decode(input, m_TotalSize - m_Decompressed);
    if (!piece.empty()) Take(piece);
    return !piece.empty();
}

bool CompressedFileStream::StartDecoder(std::string_view& input) {
    const std::string_view taken = input.substr(0, kLZMAHeaderSize - m_Head.size());
    m_Head += taken;
    input.remove_prefix(taken.size());
    if (m_Head.size() < kLZMAHeaderSize) return false;

    const std::string header = std::exchange(m_Head, {});
    m_TotalSize = ReadLittleEndian(header.substr(kPropertiesSize));
    if (m_TotalSize > m_LargestSize) throw UnpackError("The answer unpacks to more than the request allows");
    m_Decoder = std::make_unique<Decoder>(header.substr(0, kPropertiesSize), m_TotalSize);
    Begin(m_TotalSize);
    return true;
}

void CompressedFileStream::Take(std::string_view piece) {
    m_Decompressed += piece.size();
    if (m_HasDirectory) return Distribute(piece);
    m_Head += piece;
    m_HasDirectory = ParseDirectory();
    if (m_HasDirectory)
        Distribute(std::exchange(m_Head, {}));
    else if (m_Head.size() >= kLargestDirectory)
        throw UnpackError(kBadDirectory);
}

bool CompressedFileStream::ParseDirectory() {
    FieldReader reader = {std::string_view(m_Head).substr(0, kLargestDirectory)};
    uint32_t count = 0;
    if (!reader.Read(count)) return false;
    m_Directory.clear();
    std::set<std::string> names;
    for (size_t end = 0; m_Directory.size() < count;) {
        std::string name;
        uint32_t start = 0, size = 0;
        if (!reader.ReadAll(name, start, size)) return false;
        if (!IsUnpackedFileName(name) || !names.insert(name).second || start < end) throw UnpackError(kBadDirectory);
        end = size_t{start} + size;
        if (end > m_TotalSize) throw UnpackError(kBadDirectory);
        m_Directory.push_back({std::move(name), start, end});
    }
    return true;
}

/// The piece ends where the unpacking stands.
void CompressedFileStream::Distribute(std::string_view piece) {
    const size_t pieceStart = m_Decompressed - piece.size();
    for (; m_EndedFiles < m_Directory.size(); ++m_EndedFiles) {
        const PackedFile& file = m_Directory[m_EndedFiles];
        if (file.start > m_Decompressed) return;
        const size_t start = std::max(file.start, pieceStart);
        Write(file, piece.substr(start - pieceStart, file.end - start));
        if (file.end > m_Decompressed) return;
        EndFile(file);
    }
}

void CompressedFileStream::Finish() {
    if (!m_Decoder) throw UnpackError(kBadProperties);
    if (m_Decompressed < m_TotalSize) throw UnpackError("Bad file length.");
    if (!m_HasDirectory) throw UnpackError(kBadDirectory);
    End(m_Directory);
}

void CompressedFileStreamMemory::Write(const PackedFile& file, std::string_view bytes) {
    constexpr size_t kGrowth = 16; // room that is never written costs no memory, but moving what is there costs time
    const size_t size = m_Bytes.size() + bytes.size();
    if (size > m_Bytes.capacity()) m_Bytes.reserve(std::min(size * kGrowth, file.end - file.start));
    m_Bytes.insert(m_Bytes.end(), bytes.begin(), bytes.end());
}

void CompressedFileStreamMemory::EndFile(const PackedFile& file) {
    const auto bytes = std::make_shared<const std::vector<char>>(std::exchange(m_Bytes, {}));
    m_Files.push_back({file.name, {std::as_bytes(std::span(*bytes)), bytes}});
}

CompressedFileStreamDiskCache::CompressedFileStreamDiskCache(size_t largestSize, CachePlace place)
    : CompressedFileStream(largestSize), m_Place(std::move(place)) {}

CompressedFileStreamDiskCache::~CompressedFileStreamDiskCache() {
    if (!m_TempFolder.empty()) RemovePath(m_TempFolder);
}

void CompressedFileStreamDiskCache::Begin(size_t totalSize) {
    if (!m_Place.folder->MakeRoom(static_cast<int64_t>(totalSize)))
        throw UnpackError("Not enough space in cache to write file.");
    m_TempFolder = m_Place.folder->GetTempFolder(m_Lock);
    if (m_TempFolder.empty()) throw UnpackError(kCannotWrite);
}

void CompressedFileStreamDiskCache::Write(const PackedFile& file, std::string_view bytes) {
    const bool isOpen = m_File.IsOpen() || m_File.Open(JoinPath(m_TempFolder, file.name), FileMode::Write, true);
    if (!isOpen || !m_File.Append(bytes.data(), bytes.size())) throw UnpackError(kCannotWrite);
}

void CompressedFileStreamDiskCache::End(const std::vector<PackedFile>& directory) {
    std::vector<std::string> names;
    for (const PackedFile& file : directory) names.push_back(file.name);
    if (!DownloadCacheFolder::WriteInfoFile(m_TempFolder, names))
        throw UnpackError("Couldn't write cache header file.");

    const std::string entry = m_Place.GetEntryPath();
    if (IsDirectory(entry) && !RemovePath(entry)) throw UnpackError("Couldn't remove existing cached file.");
    if (!MakeDirectoryTree(GetParentPath(entry)) || std::rename(m_TempFolder.c_str(), entry.c_str()) != 0)
        throw UnpackError("Couldn't move cache data into place.");
    RemovePath(JoinPath(entry, DownloadCacheFolder::kLockFile));
    m_Lock.Close();
    ConsoleTrace("%s cached to %s\n", m_Place.url.c_str(), entry.c_str());

    auto files = m_Place.folder->OpenEntry(entry);
    if (!files) throw UnpackError(kCannotWrite);
    m_Files = std::move(*files);
    m_Place.folder->AddEntry(entry);
}

} // namespace Nuvak
