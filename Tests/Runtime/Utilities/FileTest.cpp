#include "Runtime/Utilities/File.h"

#include "Runtime/Utilities/Path.h"
#include "Tests/ReportedMessages.h"
#include "Tests/TemporaryFolder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

bool WriteText(const std::string& path, std::string_view text) {
    return WriteBufferToNewFile(text.data(), text.size(), path);
}

std::string ReadText(const std::string& path) {
    std::string text;
    EXPECT_TRUE(ReadWholeFileToString(text, path));
    return text;
}

} // namespace

TEST(File, ReadsAndWritesAtPositions) {
    const TemporaryFolder folder;
    ASSERT_TRUE(WriteText(folder / "file", "0123456789"));

    File file;
    ASSERT_TRUE(file.Open(folder / "file", FileMode::ReadWrite));
    EXPECT_TRUE(file.Write(2, "ab", 2));
    EXPECT_TRUE(file.Append("c", 1)) << "goes on where the last write ended";
    char buffer[16];
    EXPECT_EQ(file.Read(1, buffer, 5), 5u);
    EXPECT_EQ(std::string(buffer, 5), "1abc5");
    EXPECT_EQ(file.Read(8, buffer, 16), 2u);
    EXPECT_EQ(file.Read(20, buffer, 16), 0u);

    ASSERT_TRUE(file.Open(folder / "file", FileMode::Append));
    EXPECT_TRUE(file.Append("end", 3));
    EXPECT_EQ(ReadText(folder / "file"), "01abc56789end");
}

TEST(File, ReportsWhatCannotBeOpened) {
    const TemporaryFolder folder;
    const ReportedMessages reported;
    File file;
    EXPECT_FALSE(file.Open(folder / "none", FileMode::Read, true));
    EXPECT_FALSE(file.Open(folder / "none", FileMode::ReadWrite));
    char byte;
    EXPECT_EQ(file.Read(0, &byte, 1), 0u);
    EXPECT_FALSE(file.Append(&byte, 1));
    EXPECT_THAT(reported.messages, ElementsAre("Failed to open file at path: " + folder / "none",
                                               "Reading failed because the file was not opened",
                                               "Writing failed because the file was not opened"));
}

TEST(File, FailedReplacementLeavesNothingBehind) {
    const TemporaryFolder folder;
    ASSERT_TRUE(CreateDirectory(folder / "level"));
    EXPECT_FALSE(WriteText(folder / "level", "text")) << "a folder stands in the way";
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator(folder.GetPath()))
        names.insert(entry.path().filename());
    EXPECT_THAT(names, ElementsAre("level"));

    std::string content = "kept";
    EXPECT_FALSE(ReadWholeFileToString(content, folder / "level"));
    EXPECT_EQ(content, "kept");
}

TEST(File, AWriteRemovesWhatOthersBeganAndCannotEnd) {
    const TemporaryFolder folder;
    const std::string abandoned = folder / "level.999999999.tmp"; // no process has this number
    const std::string others[] = {folder / ("level." + std::to_string(getppid()) + ".tmp"), folder / "level.1.old.tmp"};
    for (const std::string& path : {abandoned, others[0], others[1]}) ASSERT_TRUE(WriteText(path, "half"));
    ASSERT_TRUE(WriteText(folder / "level", "whole"));
    EXPECT_FALSE(IsRegularFile(abandoned));
    for (const std::string& path : others) EXPECT_TRUE(IsRegularFile(path)) << path;
}

TEST(File, ReplacesWhatALinkLeadsTo) {
    const TemporaryFolder folder, elsewhere;
    ASSERT_TRUE(WriteText(elsewhere / "settings", "old"));
    std::filesystem::create_symlink(elsewhere / "settings", folder / "settings");
    ASSERT_TRUE(WriteText(folder / "settings", "new"));
    EXPECT_TRUE(std::filesystem::is_symlink(folder / "settings"));
    EXPECT_EQ(ReadText(elsewhere / "settings"), "new");
}

TEST(File, ListsAndRemovesFolders) {
    const TemporaryFolder folder;
    EXPECT_FALSE(CreateDirectory(folder / "a/b/c")) << "the folders above are missing";
    ASSERT_TRUE(MakeDirectoryTree(folder / "a/b/c"));
    EXPECT_TRUE(CreateDirectory(folder / "a/b/c"));
    for (const char* name : {"file", "tmp", ".hidden", "old~", "part.TMP", "Cvs"})
        ASSERT_TRUE(WriteText(folder / "a" + "/" + name, "x"));
    EXPECT_FALSE(MakeDirectoryTree(folder / "a/file"));

    std::set<std::string> entries;
    EXPECT_TRUE(ListFolder(folder / "a", entries));
    EXPECT_THAT(entries, ElementsAre(folder / "a/b", folder / "a/file", folder / "a/tmp"));
    EXPECT_FALSE(ListFolder(folder / "none", entries));

    // A link is removed; what it leads to stays.
    ASSERT_TRUE(WriteText(folder / "outside", "kept"));
    std::filesystem::create_symlink(folder / "outside", folder / "a/link");
    EXPECT_TRUE(RemovePath(folder / "a"));
    EXPECT_FALSE(IsDirectory(folder / "a"));
    EXPECT_FALSE(RemovePath(folder / "a"));
    EXPECT_EQ(ReadText(folder / "outside"), "kept");
}

TEST(File, RelativePathsStartFromTheCurrentDirectory) {
    const TemporaryFolder folder;
    const std::string before = GetCurrentDirectory();
    SetCurrentDirectory(folder.GetPath());
    EXPECT_TRUE(WriteText("mainData", "text"));
    SetCurrentDirectory(before);
    EXPECT_EQ(ReadText(folder / "mainData"), "text");
}

TEST(Path, JoinsWithOneSeparator) {
    EXPECT_EQ(JoinPath("a/", "/b"), "a/b");
    EXPECT_EQ(JoinPath("a", "b"), "a/b");
    EXPECT_EQ(JoinPath("a", "/b"), "a/b");
    EXPECT_EQ(JoinPath("", "b"), "b");
    EXPECT_EQ(JoinPath("a", ""), "a");
}

TEST(Path, TakesPathsApart) {
    struct Case {
        const char *path, *parent, *name, *stripped, *extension;
    };
    for (const Case& expected :
         {Case{"Data/level1.assets", "Data", "level1.assets", "Data/level1", "assets"},
          Case{"a.b/c", "a.b", "c", "a.b/c", ""}, Case{"c.tar.gz", "", "c.tar.gz", "c.tar", "gz"},
          Case{"a/", "a", "", "a/", ""}, Case{"plain", "", "plain", "plain", ""}}) {
        EXPECT_EQ(GetParentPath(expected.path), expected.parent);
        EXPECT_EQ(GetFileNamePart(expected.path), expected.name);
        EXPECT_EQ(StripExtension(expected.path), expected.stripped);
        EXPECT_EQ(GetExtension(expected.path), expected.extension);
    }
}
