#include "Runtime/Loading/SerializedFile.h"

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/Loading/FileCacherRead.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

namespace Nuvak {

namespace {

/// Ends at a zero byte, or where the reader does.
std::string ReadText(BlockReader& reader) {
    std::string text;
    while (const char c = reader.ReadValue<char>()) text += c;
    return text;
}

void ReportWrongSize(const Object& object, size_t bytesRead, size_t bytesExpected) {
    constexpr int scriptClassID = GetClassTableEntry("MonoBehaviour").id;
    const int read = static_cast<int>(bytesRead);
    const int expected = static_cast<int>(bytesExpected);
    if (object.GetClassID() == scriptClassID)
        ReportMessage(FormatString("A script behaviour has a different serialization layout when loading. (Read %d "
                                   "bytes but expected %d bytes)\nDid you #ifdef NUVAK_EDITOR a section of your "
                                   "serialized properties in any of your scripts?\nHere 'data build' makes the data "
                                   "anew when the fields of a script have changed.",
                                   read, expected),
                      kLogError, object.GetInstanceID());
    else
        ReportMessage(FormatString("Mismatched serialization in the builtin class '%s'. (Read %d bytes but expected %d "
                                   "bytes)",
                                   std::string(object.GetClassName()).c_str(), read, expected),
                      kLogError, object.GetInstanceID());
}

} // namespace

SerializedFile::SerializedFile(std::unique_ptr<CacheBase> cache, SerializedFileKind kind,
                               std::optional<KeptBytes> streamedData)
    : m_Cache(std::move(cache)), m_Kind(kind), m_StreamedData(std::move(streamedData)) {}

std::unique_ptr<SerializedFile> SerializedFile::Open(std::unique_ptr<CacheBase> cache, SerializedFileKind kind,
                                                     std::optional<KeptBytes> streamedData) {
    std::unique_ptr<SerializedFile> file(new SerializedFile(std::move(cache), kind, std::move(streamedData)));
    return file->ReadHeader() ? std::move(file) : nullptr;
}

std::unique_ptr<SerializedFile> SerializedFile::Open(const std::string& path, SerializedFileKind kind) {
    return Open(std::make_unique<FileCacherRead>(path), kind, MapFile(GetStreamedDataPath(path)));
}

std::string SerializedFile::GetStreamedDataPath(const std::string& path) {
    return AddExtension(path, "streamingResourceImage");
}

std::string SerializedFile::GetLargeFormsPath(const std::string& path, int scale) {
    return AddExtension(path, std::to_string(scale) + "x");
}

bool SerializedFile::Refuse(std::string_view reason, std::source_location where) const {
    ReportMessage("The file '" + m_Cache->GetName() + "' is corrupted! Remove it and launch nuvak again!\n[" +
                      std::string(reason) + "]",
                  kLogError, 0, where);
    return false;
}

bool SerializedFile::ReadHeader() {
    const size_t totalSize = m_Cache->GetTotalSize();
    if (totalSize < sizeof(SerializedFileHeader)) return Refuse("Too short for a header!");
    BlockReader headerReader(*m_Cache, 0, sizeof(SerializedFileHeader));
    auto header = headerReader.ReadValue<SerializedFileHeader>();
    for (uint32_t* word : {&header.metadataSize, &header.fileSize, &header.version, &header.dataOffset})
        *word = __builtin_bswap32(*word);

    if (header.version == 1 || header.version > kSerializedFileVersion) return Refuse("Unknown format version!");
    if (header.fileSize != totalSize) return Refuse("Not as long as it was written!");

    // Up to version 8 the metadata stood at the end of the file, behind a byte for the byte order.
    const bool hasMetadataFirst = header.version >= 9;
    const uint32_t room = hasMetadataFirst ? header.fileSize - sizeof(header) : header.fileSize;
    if (header.metadataSize > room || (!hasMetadataFirst && header.metadataSize == 0))
        return Refuse("Metadata out of bounds!");
    if (hasMetadataFirst && header.dataOffset > header.fileSize) return Refuse("Data out of bounds!");
    const uint32_t dataStart = hasMetadataFirst ? header.dataOffset : 0;
    const uint32_t dataEnd = hasMetadataFirst ? header.fileSize : header.fileSize - header.metadataSize;

    BlockReader metadata(*m_Cache, hasMetadataFirst ? sizeof(header) : dataEnd, header.metadataSize);
    const auto isBigEndian = hasMetadataFirst ? header.isBigEndian : metadata.ReadValue<uint8_t>();
    if (isBigEndian) return Refuse("Written in another byte order!");
    return ReadMetadata(metadata, header.version, dataStart, dataEnd);
}

bool SerializedFile::ReadMetadata(BlockReader& metadata, uint32_t version, uint64_t dataStart, uint64_t dataEnd) {
    const std::string engineVersion = version >= 7 ? ReadText(metadata) : "";
    const int platform = version >= 8 ? metadata.ReadValue<int>() : kSerializedFileTargetPlatform;
    if (metadata.IsOutOfRange()) return false;
    if (platform != kSerializedFileTargetPlatform) {
        ReportMessage(FormatString(
            "The file can not be loaded because it was created for another build target that is not compatible with "
            "this platform.\nPlease make sure to build asset bundles using the build target platform that it is used "
            "by.\nFile's Build target is: %d\n",
            platform));
        return false;
    }
    const bool hasTypeTrees = metadata.ReadValue<int>() != 0;
    if (hasTypeTrees)
        ReportMessage("Serialized file contains typetree's but the target can't use them. Will ignore typetrees.");

    const bool hasWidePathIDs = version >= 7 && metadata.ReadValue<int>() != 0;
    if (!ReadEntries(metadata, hasWidePathIDs, dataStart, dataEnd)) return false;
    if (!m_Entries.empty() && !hasTypeTrees && m_Kind == SerializedFileKind::Ordinary &&
        engineVersion != kSerializedFileEngineVersion) {
        ReportMessage("Invalid serialized file version. File: \"" + m_Cache->GetName() + "\". Expected version: " +
                      std::string(kSerializedFileEngineVersion) + ". Actual version: " + engineVersion + ".");
        return false;
    }
    if (!ReadExternalPaths(metadata, version)) return false;
    if (version >= 5) m_Remark = ReadText(metadata);
    return !metadata.IsOutOfRange();
}

bool SerializedFile::ReadEntries(BlockReader& metadata, bool hasWidePathIDs, uint64_t dataStart, uint64_t dataEnd) {
    struct StoredEntry {
        int32_t start; // from the start of the data
        int32_t size;
        int32_t typeID;
        int16_t classID;
        uint16_t isDestroyed;
    };
    const auto count = metadata.ReadValue<uint32_t>();
    if (count > metadata.GetBytesLeft() / (sizeof(StoredEntry) + (hasWidePathIDs ? 8 : 4)))
        return Refuse("More objects than there is room for!");

    m_Entries.reserve(count);
    for (uint32_t i = 0; i < count; ++i) {
        const int pathID =
            hasWidePathIDs ? static_cast<int>(metadata.ReadValue<int64_t>()) : metadata.ReadValue<int32_t>();
        const auto stored = metadata.ReadValue<StoredEntry>();
        const int64_t start = stored.start + static_cast<int64_t>(dataStart);
        if (start < 0 || stored.size < 0 || start + stored.size > static_cast<int64_t>(dataEnd))
            return Refuse("Object out of bounds!");
        m_Entries.push_back({.pathID = pathID,
                             .start = static_cast<uint32_t>(start),
                             .size = static_cast<uint32_t>(stored.size),
                             .classID = stored.classID,
                             .isDestroyed = stored.isDestroyed != 0});
    }
    if (std::ranges::adjacent_find(m_Entries, std::greater_equal(), &Entry::pathID) != m_Entries.end()) {
        std::ranges::sort(m_Entries, {}, &Entry::pathID);
        if (std::ranges::adjacent_find(m_Entries, {}, &Entry::pathID) != m_Entries.end())
            return Refuse("Two objects under one ID!");
    }
    if (count > 0 && int64_t{m_Entries.back().pathID} - m_Entries.front().pathID == count - 1) {
        m_FirstPathID = m_Entries.front().pathID;
        m_ConsecutiveCount = count;
    }
    return true;
}

bool SerializedFile::ReadExternalPaths(BlockReader& metadata, uint32_t version) {
    const auto count = metadata.ReadValue<uint32_t>();
    if (count > metadata.GetBytesLeft()) return Refuse("More external files than there is room for!");
    for (uint32_t i = 0; i < count && !metadata.IsOutOfRange(); ++i) {
        if (version >= 6) ReadText(metadata);
        if (version >= 5) metadata.Skip(20); // a GUID and a type
        m_ExternalPaths.push_back(ReadText(metadata));
    }
    return !metadata.IsOutOfRange();
}

int SerializedFile::SearchIndex(int pathID) const {
    const auto entry = std::ranges::lower_bound(m_Entries, pathID, {}, &Entry::pathID);
    return entry != m_Entries.end() && entry->pathID == pathID ? static_cast<int>(entry - m_Entries.begin()) : -1;
}

const SerializedFile::Entry* SerializedFile::FindObject(int pathID) const {
    const int index = FindIndex(pathID);
    if (index == -1) return nullptr;
    const Entry& entry = m_Entries[static_cast<size_t>(index)];
    return entry.isDestroyed ? nullptr : &entry;
}

void SerializedFile::MarkObjectDeleted(int pathID) {
    const int index = FindIndex(pathID);
    if (index != -1) m_Entries[static_cast<size_t>(index)].isDestroyed = true;
}

BinaryReadTransfer SerializedFile::StartReading(PointerConverter& pointers) {
    return BinaryReadTransfer(*m_Cache, &pointers, m_StreamedData ? &*m_StreamedData : nullptr);
}

void SerializedFile::ReadObject(const Entry& entry, Object& object, BinaryReadTransfer& transfer) {
    transfer.SetRange(entry.start, entry.size);
    object.VirtualTransfer(transfer);
    const size_t bytesRead = transfer.GetPosition() - entry.start;
    if (bytesRead != entry.size) ReportWrongSize(object, bytesRead, entry.size);
    if (m_Kind == SerializedFileKind::BuiltinResources) object.SetHideFlags(kHideAll);
}

std::vector<std::byte> SerializedFile::ReadObjectBytes(const Entry& entry) {
    std::vector<std::byte> bytes(entry.size);
    BlockReader(*m_Cache, entry.start, entry.size).ReadBytes(bytes.data(), bytes.size());
    return bytes;
}

} // namespace Nuvak
