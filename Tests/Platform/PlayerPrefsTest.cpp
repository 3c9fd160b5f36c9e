// Also runs under the thread sanitiser.

#include "Platform/PlayerPrefs.h"

#include "Runtime/Utilities/File.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <limits>

using testing::ElementsAre;
using testing::EndsWith;

namespace {

class PlayerPrefsTest : public testing::Test {
protected:
    ~PlayerPrefsTest() override {
        PlayerPrefs::Open("");
        std::filesystem::remove(path);
    }

    std::string path = testing::TempDir() + "preferences" + std::to_string(getpid()) + ".txt";
};

} // namespace

TEST_F(PlayerPrefsTest, GivesAValueOnlyAsTheKindItWasStoredAs) {
    PlayerPrefs::SetInt("int", 3);
    PlayerPrefs::SetFloat("float", 0.5f);
    PlayerPrefs::SetString("string", "x");
    EXPECT_EQ(PlayerPrefs::GetInt("int", -1), 3);
    EXPECT_EQ(PlayerPrefs::GetFloat("int", 2.5f), 2.5f);
    EXPECT_EQ(PlayerPrefs::GetInt("float", -1), -1);
    EXPECT_EQ(PlayerPrefs::GetFloat("float"), 0.5f);
    EXPECT_EQ(PlayerPrefs::GetString("int", "none"), "none");
    EXPECT_EQ(PlayerPrefs::GetString("missing", "none"), "none");

    PlayerPrefs::SetInt("string", 1);
    EXPECT_EQ(PlayerPrefs::GetString("string", "none"), "none");
    EXPECT_EQ(PlayerPrefs::GetInt("string"), 1);
}

TEST_F(PlayerPrefsTest, KeepsValuesOverARestart) {
    const std::string odd = "a=b\\=\\n\n\"ü\"  \r";
    const float tiny = std::numeric_limits<float>::denorm_min();
    PlayerPrefs::Open(path);
    PlayerPrefs::SetInt(odd, std::numeric_limits<int>::min());
    PlayerPrefs::SetString("", odd);
    PlayerPrefs::SetString("empty", "");
    PlayerPrefs::SetFloat("Best time", 0.1f);
    PlayerPrefs::SetFloat("tiny", tiny);
    PlayerPrefs::Flush();

    PlayerPrefs::Open(path);
    EXPECT_EQ(PlayerPrefs::GetInt(odd), std::numeric_limits<int>::min());
    EXPECT_EQ(PlayerPrefs::GetString(""), odd);
    EXPECT_EQ(PlayerPrefs::GetString("empty", "none"), "");
    EXPECT_EQ(PlayerPrefs::GetFloat("Best time"), 0.1f);
    EXPECT_EQ(PlayerPrefs::GetFloat("tiny"), tiny);
}

TEST_F(PlayerPrefsTest, PassesOverDamagedLines) {
    const std::string text = "int a=1\nint b=1x\nfloat\n\nbool c=1\nstring d=two";
    ASSERT_TRUE(WriteBufferToNewFile(text.data(), text.size(), path));
    ReportedMessages reported;
    PlayerPrefs::Open(path);
    EXPECT_EQ(reported.messages.size(), 3u);
    EXPECT_THAT(reported.messages[0], EndsWith(".txt:2: no preference, passed over"));
    EXPECT_EQ(PlayerPrefs::GetInt("a"), 1);
    EXPECT_EQ(PlayerPrefs::GetInt("b", -1), -1);
    EXPECT_EQ(PlayerPrefs::GetString("d"), "two");
}

TEST_F(PlayerPrefsTest, ReadsLinesOfOtherSystems) {
    const std::string text = "int a=1\r\n\r\nstring b=two\r\n";
    ASSERT_TRUE(WriteBufferToNewFile(text.data(), text.size(), path));
    PlayerPrefs::Open(path);
    EXPECT_EQ(PlayerPrefs::GetInt("a"), 1);
    EXPECT_EQ(PlayerPrefs::GetString("b"), "two");
}

TEST_F(PlayerPrefsTest, OfSeveralGamesEachWritesOnlyWhatItHasChanged) {
    const auto writeAsAnother = [&](std::string_view text) {
        ASSERT_TRUE(WriteBufferToNewFile(text.data(), text.size(), path));
    };
    writeAsAnother("int volume=1\nstring name=Ann\nstring list=a");
    PlayerPrefs::Open(path);
    PlayerPrefs::SetMerge("list", [](const std::string& before, const std::string& ours, const std::string& theirs) {
        return before + "," + ours + "," + theirs;
    });
    writeAsAnother("int volume=2\nstring name=Ann\nstring list=b\nfloat new=0.5");
    PlayerPrefs::SetString("name", "Ben");
    PlayerPrefs::SetString("list", "c");
    PlayerPrefs::Flush();
    EXPECT_EQ(PlayerPrefs::GetInt("volume"), 1) << "Nothing changes under a game that runs";
    std::string text;
    ASSERT_TRUE(ReadWholeFileToString(text, path));
    EXPECT_EQ(text, "string list=a,c,b\nstring name=Ben\nfloat new=0.5\nint volume=2\n");

    std::filesystem::remove(path);
    PlayerPrefs::SetInt("last", 1);
    PlayerPrefs::Flush();
    ASSERT_TRUE(ReadWholeFileToString(text, path));
    EXPECT_EQ(text, "int last=1\nstring list=c\nstring name=Ben\nint volume=1\n") << "All that this game knows";
}

TEST_F(PlayerPrefsTest, SaysWhenTheDiskIsFullAndTriesAgainLater) {
    // Goes with the failed attempt.
    std::filesystem::create_symlink("/dev/full", path + "." + std::to_string(getpid()) + ".tmp");
    const ReportedMessages reported;
    PlayerPrefs::Open(path);
    PlayerPrefs::SetInt("a", 1);
    PlayerPrefs::FlushSoon();
    PlayerPrefs::FlushWhenDue();
    PlayerPrefs::SetInt("a", 1);
    while (PlayerPrefs::AreKept()) PlayerPrefs::FlushWhenDue();
    EXPECT_THAT(reported.messages, testing::Contains(EndsWith("Is the disk full?")));
    PlayerPrefs::Flush();
    EXPECT_TRUE(PlayerPrefs::AreKept());
    PlayerPrefs::Open(path);
    EXPECT_EQ(PlayerPrefs::GetInt("a"), 1);
}
