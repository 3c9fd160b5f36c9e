#pragma once

#include "Runtime/Loading/SerializedFileFormat.h"
#include "Runtime/Serialize/BlockReader.h"
#include "Runtime/Serialize/PointerConverter.h"
#include "Runtime/Utilities/File.h"

#include <memory>
#include <source_location>
#include <string>
#include <vector>

namespace Nuvak {

class BinaryReadTransfer;
class Object;

enum class SerializedFileKind {
    Ordinary,
    BuiltinResources, ///< the engine's own: of any version, and its objects are hidden and never unloaded
};

/// A file of stored objects, open for reading. Its table says where each object lies; an object is filled on demand.
/// Belongs to one thread at a time.
class SerializedFile {
public:
    struct Entry {
        int pathID; ///< names the object within the file
        uint32_t start;
        uint32_t size;
        int16_t classID;
        bool isDestroyed;
    };

    /// Null, with a report, unless all that the file says about itself holds.
    static std::unique_ptr<SerializedFile> Open(std::unique_ptr<CacheBase> cache,
                                                SerializedFileKind kind = SerializedFileKind::Ordinary,
                                                std::optional<KeptBytes> streamedData = {});
    /// With the streamed data that lie beside it.
    static std::unique_ptr<SerializedFile> Open(const std::string& path,
                                                SerializedFileKind kind = SerializedFileKind::Ordinary);
    /// Of the file beside it that holds its streamed sounds, if it has any.
    static std::string GetStreamedDataPath(const std::string& path);
    /// Of the file beside it that holds some of its pictures and fonts under the same path IDs, drawn larger.
    static std::string GetLargeFormsPath(const std::string& path, int scale);

    /// In ascending order of their path IDs, those that were destroyed included.
    const std::vector<Entry>& GetEntries() const { return m_Entries; }
    /// The place of an object's entry; -1 when the file never held it.
    int FindIndex(int pathID) const {
        const uint32_t index = static_cast<uint32_t>(pathID) - static_cast<uint32_t>(m_FirstPathID);
        return index < m_ConsecutiveCount ? static_cast<int>(index) : SearchIndex(pathID);
    }
    /// Null when the file holds no such object, or it was destroyed.
    const Entry* FindObject(int pathID) const;
    /// The file doesn't produce the object again for as long as it stays open.
    void MarkObjectDeleted(int pathID);

    /// The files that pointers with file IDs from 1 up lead into.
    const std::vector<std::string>& GetExternalPaths() const { return m_ExternalPaths; }

    /// What the file's maker noted in it, for people and tools.
    const std::string& GetRemark() const { return m_Remark; }

    /// For ReadObject, which can use it any number of times. It must end before the file does.
    BinaryReadTransfer StartReading(PointerConverter& pointers);
    /// Fills an object of the entry's class. What the file lacks reads as zeros; a size that differs is reported.
    void ReadObject(const Entry& entry, Object& object, BinaryReadTransfer& transfer);
    /// The bytes of an object as they are stored.
    std::vector<std::byte> ReadObjectBytes(const Entry& entry);

private:
    SerializedFile(std::unique_ptr<CacheBase> cache, SerializedFileKind kind, std::optional<KeptBytes> streamedData);

    // False, with a report, when something in it can't be.
    bool ReadHeader();
    bool ReadMetadata(BlockReader& metadata, uint32_t version, uint64_t dataStart, uint64_t dataEnd);
    bool ReadEntries(BlockReader& metadata, bool hasWidePathIDs, uint64_t dataStart, uint64_t dataEnd);
    bool ReadExternalPaths(BlockReader& metadata, uint32_t version);
    bool Refuse(std::string_view reason, std::source_location where = std::source_location::current()) const;
    int SearchIndex(int pathID) const;

    std::unique_ptr<CacheBase> m_Cache;
    SerializedFileKind m_Kind;
    std::vector<Entry> m_Entries;
    // Where the path IDs of all entries follow each other, as in most files, they tell their places.
    int m_FirstPathID = 0;
    size_t m_ConsecutiveCount = 0;
    std::vector<std::string> m_ExternalPaths;
    std::string m_Remark;
    std::optional<KeptBytes> m_StreamedData;
};

} // namespace Nuvak
