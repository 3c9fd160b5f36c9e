// The form of serialised files, which the reader and the data tool share.
//
//   header      four big-endian words: size of the metadata, size of the file, format version, start of the data;
//               then the byte order of all the rest, and three zeros
//   metadata    engine version, target platform, object table, names of the files that objects point into
//   data        the bytes of each object, as its class's Transfer function writes them
//
// Numbers in the metadata follow each other without padding; texts end with a zero byte.
#pragma once

#include <cstdint>
#include <string_view>

namespace Nuvak {

inline constexpr std::string_view kSerializedFileEngineVersion = "3.4.2f2";
inline constexpr int kSerializedFileVersion = 9;
inline constexpr int kSerializedFileTargetPlatform = 9;

struct SerializedFileHeader {
    uint32_t metadataSize;
    uint32_t fileSize;
    uint32_t version;
    uint32_t dataOffset;
    uint8_t isBigEndian;
    uint8_t reserved[3];
};
static_assert(sizeof(SerializedFileHeader) == 20);

} // namespace Nuvak
