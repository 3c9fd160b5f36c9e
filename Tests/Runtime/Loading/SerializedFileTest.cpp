#include "Runtime/Loading/SerializedFile.h"

#include "Runtime/Loading/FileCacherRead.h"
#include "Runtime/Utilities/File.h"
#include "Tests/ReportedMessages.h"
#include "Tools/SerializedFileWriter.h"

#include <gmock/gmock.h>

#include <cstring>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

std::vector<std::byte> Bytes(std::string_view text) {
    const auto bytes = std::as_bytes(std::span(text));
    return {bytes.begin(), bytes.end()};
}

/// Opens a file that lies in memory, which must outlive it.
std::unique_ptr<SerializedFile> OpenBytes(std::span<const std::byte> bytes,
                                          SerializedFileKind kind = SerializedFileKind::Ordinary) {
    return SerializedFile::Open(std::make_unique<MemoryCacher>(bytes), kind);
}

void WriteBigEndian(std::vector<std::byte>& bytes, size_t position, uint32_t value) {
    value = __builtin_bswap32(value);
    std::memcpy(bytes.data() + position, &value, sizeof(value));
}

std::vector<std::byte> MakeFile() {
    const SerializedObject objects[] = {{7, 4, Bytes("seven")}, {2, 1, Bytes("two")}, {3, 1, {}}};
    const std::string externals[] = {"sharedassets0.assets", "library/nuvak default resources"};
    return WriteSerializedFile(objects, externals);
}

} // namespace

TEST(SerializedFile, HasTheObjectsAndExternalFilesThatWereWritten) {
    const std::vector<std::byte> bytes = MakeFile();
    const auto file = OpenBytes(bytes);
    ASSERT_TRUE(file);
    EXPECT_THAT(file->GetExternalPaths(), ElementsAre("sharedassets0.assets", "library/nuvak default resources"));
    ASSERT_EQ(file->GetEntries().size(), 3u);
    EXPECT_EQ(file->GetEntries()[0].pathID, 2);
    const SerializedFile::Entry* seven = file->FindObject(7);
    ASSERT_TRUE(seven);
    EXPECT_EQ(seven->classID, 4);
    EXPECT_EQ(seven->start % 8, 0u);
    EXPECT_EQ(file->ReadObjectBytes(*seven), Bytes("seven"));
    EXPECT_EQ(file->FindObject(4), nullptr);

    file->MarkObjectDeleted(7);
    EXPECT_EQ(file->FindObject(7), nullptr);
}

TEST(SerializedFile, OlderFormatWithItsMetadataAtTheEndLoads) {
    const std::vector<std::byte> current = MakeFile();
    uint32_t metadataSize;
    std::memcpy(&metadataSize, current.data(), 4);
    metadataSize = __builtin_bswap32(metadataSize);
    const auto metadata = std::span(current).subspan(sizeof(SerializedFileHeader), metadataSize);

    // Objects start at 0 here, so their stored positions put them into the header, where they may well be.
    std::vector<std::byte> old(64);
    old.push_back(std::byte{0}); // the byte order
    old.insert(old.end(), metadata.begin(), metadata.end());
    WriteBigEndian(old, 0, metadataSize + 1);
    WriteBigEndian(old, 4, static_cast<uint32_t>(old.size()));
    WriteBigEndian(old, 8, 8);
    const auto file = OpenBytes(old);
    ASSERT_TRUE(file);
    EXPECT_EQ(file->GetEntries().size(), 3u);
    EXPECT_EQ(file->GetExternalPaths().size(), 2u);
}

TEST(SerializedFile, ReportsWhyItRefusesAFile) {
    const std::vector<std::byte> valid = MakeFile();
    const auto refusal = [&](const std::function<void(std::vector<std::byte>&)>& damage) {
        std::vector<std::byte> bytes = valid;
        damage(bytes);
        const ReportedMessages reported;
        EXPECT_EQ(OpenBytes(bytes), nullptr);
        return reported.messages.size() == 1 ? reported.messages[0] : std::to_string(reported.messages.size());
    };
    constexpr size_t kVersionText = sizeof(SerializedFileHeader);
    constexpr size_t kPlatform = kVersionText + 8;
    constexpr size_t kObjectCount = kPlatform + 12;
    constexpr size_t kFirstObject = kObjectCount + 4;

    EXPECT_THAT(refusal([](auto& bytes) { bytes.resize(19); }), HasSubstr("Too short"));
    EXPECT_THAT(refusal([](auto& bytes) { bytes.pop_back(); }), HasSubstr("Not as long"));
    EXPECT_THAT(refusal([](auto& bytes) { WriteBigEndian(bytes, 8, 10); }), HasSubstr("Unknown format version"));
    EXPECT_THAT(refusal([](auto& bytes) { WriteBigEndian(bytes, 0, UINT32_MAX); }), HasSubstr("Metadata"));
    EXPECT_THAT(refusal([](auto& bytes) { WriteBigEndian(bytes, 0, 40); }), HasSubstr("room"));
    EXPECT_THAT(refusal([](auto& bytes) { WriteBigEndian(bytes, 12, UINT32_MAX); }), HasSubstr("Data out of bounds"));
    EXPECT_THAT(refusal([](auto& bytes) { bytes[16] = std::byte{1}; }), HasSubstr("byte order"));
    EXPECT_THAT(refusal([](auto& bytes) { bytes[kPlatform] = std::byte{5}; }), HasSubstr("Build target is: 5\n"));
    EXPECT_THAT(refusal([](auto& bytes) { bytes[kObjectCount + 3] = std::byte{0x7F}; }), HasSubstr("More objects"));
    EXPECT_THAT(refusal([](auto& bytes) { bytes[kFirstObject + 6] = std::byte{1}; }), HasSubstr("Object out of"));
    EXPECT_THAT(refusal([](auto& bytes) { bytes[kFirstObject] = std::byte{7}; }), HasSubstr("Two objects"));
    EXPECT_THAT(refusal([](auto& bytes) { bytes[kVersionText] = std::byte{'4'}; }),
                "Invalid serialized file version. File: \"MemoryStream\". Expected version: 3.4.2f2. Actual version: "
                "4.4.2f2.");
}

TEST(SerializedFile, BuiltinResourcesMayBeOfAnyVersion) {
    std::vector<std::byte> bytes = MakeFile();
    bytes[sizeof(SerializedFileHeader)] = std::byte{'4'};
    EXPECT_TRUE(OpenBytes(bytes, SerializedFileKind::BuiltinResources));
}

TEST(FileCacherRead, GivesAFilesBytesAcrossBlocksAndOpenFiles) {
    const std::string folder = testing::TempDir() + "FileCacherRead";
    MakeDirectoryTree(folder);
    constexpr uint64_t kPerBlock = FileCacherRead::kBlockSize / 4;
    std::vector<uint32_t> numbers(3 * kPerBlock + 100);
    for (uint32_t i = 0; i < numbers.size(); ++i) numbers[i] = i;
    std::vector<std::unique_ptr<FileCacherRead>> caches;
    for (int i = 0; i < 7; ++i) { // more than may be open
        const std::string path = folder + "/" + std::to_string(i);
        ASSERT_TRUE(WriteBufferToNewFile(numbers.data(), numbers.size() * 4, path));
        caches.push_back(std::make_unique<FileCacherRead>(path));
    }
    const ReportedMessages reported;
    for (const auto& cache : caches) {
        BlockReader reader(*cache, FileCacherRead::kBlockSize - 8, 2 * FileCacherRead::kBlockSize + 20);
        reader.Skip(2); // so that the next number lies on both sides of a border
        uint64_t number;
        reader.Read(number);
        EXPECT_EQ(number, (kPerBlock - 2) >> 16 | (kPerBlock - 1) << 16 | kPerBlock << 48);
        reader.Align();
        std::vector<uint32_t> rest(2 * kPerBlock + 1); // whole blocks, which are read past the cache
        reader.ReadBytes(rest.data(), rest.size() * 4);
        EXPECT_EQ(rest.front(), kPerBlock + 1);
        EXPECT_EQ(rest.back(), kPerBlock + rest.size());
        EXPECT_THAT(reported.messages, IsEmpty());
    }

    // A file that shrinks behind our back reads as zeros from there on.
    caches.push_back(std::make_unique<FileCacherRead>(folder + "/1"));
    ASSERT_EQ(truncate((folder + "/1").c_str(), 100), 0);
    BlockReader reader(*caches.back(), 96, 1000);
    uint32_t number;
    reader.Read(number);
    EXPECT_EQ(number, 24u);
    reader.Read(number);
    EXPECT_EQ(number, 0u);
    EXPECT_EQ(reported.messages.size(), 1u);
    RemovePath(folder);
}
