#include "Tools/SerializedFileWriter.h"

#include "Runtime/Loading/SerializedFileFormat.h"
#include "Tools/AppendBytes.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>

namespace Nuvak {

namespace {

/// Alignment within an object counts from the start of the file, so every object starts at a multiple of this.
constexpr size_t kObjectAlignment = 8;

constexpr size_t AlignUp(size_t position, size_t alignment) {
    return (position + alignment - 1) / alignment * alignment;
}

void AppendText(std::vector<std::byte>& bytes, std::string_view text) {
    AppendBytes(bytes, std::as_bytes(std::span(text)));
    bytes.push_back(std::byte{0});
}

uint32_t ToBigEndian(size_t value) { return __builtin_bswap32(static_cast<uint32_t>(value)); }

} // namespace

std::vector<std::byte> WriteSerializedFile(std::span<const SerializedObject> objects,
                                           std::span<const std::string> externalPaths, std::string_view remark) {
    static_assert(std::endian::native == std::endian::little);
    std::vector<const SerializedObject*> sorted;
    for (const SerializedObject& object : objects) sorted.push_back(&object);
    std::ranges::sort(sorted, {}, &SerializedObject::pathID);

    std::vector<std::byte> metadata;
    AppendText(metadata, kSerializedFileEngineVersion);
    Append<int32_t>(metadata, kSerializedFileTargetPlatform);
    Append<int32_t>(metadata, 0); // no type trees
    Append<int32_t>(metadata, 0); // path IDs of 4 bytes
    Append(metadata, static_cast<int32_t>(sorted.size()));
    size_t dataSize = 0;
    for (const SerializedObject* object : sorted) {
        dataSize = AlignUp(dataSize, kObjectAlignment);
        Append<int32_t>(metadata, object->pathID);
        Append(metadata, static_cast<int32_t>(dataSize));
        Append(metadata, static_cast<int32_t>(object->bytes.size()));
        Append<int32_t>(metadata, object->classID); // the type ID
        Append(metadata, static_cast<int16_t>(object->classID));
        Append<uint16_t>(metadata, 0); // not destroyed
        dataSize += object->bytes.size();
    }
    Append(metadata, static_cast<int32_t>(externalPaths.size()));
    for (const std::string& path : externalPaths) {
        AppendText(metadata, "");
        for (int word = 0; word < 4; ++word) Append<uint32_t>(metadata, 0); // no GUID
        Append<int32_t>(metadata, 0);                                       // no type
        AppendText(metadata, path);
    }
    AppendText(metadata, remark);

    const size_t dataOffset = AlignUp(sizeof(SerializedFileHeader) + metadata.size(), 16);
    const SerializedFileHeader header{.metadataSize = ToBigEndian(metadata.size()),
                                      .fileSize = ToBigEndian(dataOffset + dataSize),
                                      .version = ToBigEndian(kSerializedFileVersion),
                                      .dataOffset = ToBigEndian(dataOffset),
                                      .isBigEndian = 0,
                                      .reserved = {}};
    std::vector<std::byte> file(dataOffset);
    file.reserve(dataOffset + dataSize);
    std::memcpy(file.data(), &header, sizeof(header));
    std::ranges::copy(metadata, file.begin() + sizeof(header));
    for (const SerializedObject* object : sorted) {
        file.resize(dataOffset + AlignUp(file.size() - dataOffset, kObjectAlignment));
        AppendBytes(file, object->bytes);
    }
    return file;
}

} // namespace Nuvak
