#include "Runtime/Utilities/Text.h"

#include "Runtime/Utilities/Guid.h"
#include "Runtime/Utilities/SuggestName.h"

#include <gmock/gmock.h>

#include <utility>

using namespace Nuvak;

using testing::ElementsAre;
using testing::IsEmpty;

TEST(Text, FormatsUpToItsLimit) {
    EXPECT_EQ(FormatString("%s %d", "line", 7), "line 7");
    EXPECT_EQ(FormatString("%20000d", 1).size(), 10239u);
}

TEST(Text, CaseIsThatOfAsciiLetters) {
    EXPECT_EQ(ToLowerCopy("ÄBc-@[Z"), "Äbc-@[z");
    EXPECT_EQ(ToUpperCopy("äbc-`{z"), "äBC-`{Z");
    EXPECT_EQ(CompareNoCase("mainData", "MAINDATA"), 0);
    EXPECT_LT(CompareNoCase("abC", "ABd"), 0);
    EXPECT_GT(CompareNoCase("level1", "Level"), 0);
    EXPECT_GT(CompareNoCase("Ødegård", "Zebra"), 0);
}

TEST(Text, SplittingSkipsEmptyPieces) {
    EXPECT_THAT(SplitString("/a//bc/", '/'), ElementsAre("a", "bc"));
    EXPECT_THAT(SplitString("//", '/'), IsEmpty());
}

TEST(Text, LaterVersionsHaveGreaterNumbers) {
    const std::pair<const char*, uint32_t> cases[] = {
        {"", 0},
        {"3", 0x03008000},
        {"3.", 0x03008000},
        {"2.7a1", 0x02704001},
        {"3.2.0a1", 0x03204001},
        {"3.4.2f2", 0x03428002},
        {"3.4.2B123", 0x03426123},
        {"12.1.3f4", 0x12138004},
    };
    for (const auto& [version, number] : cases) EXPECT_EQ(VersionStringToNumber(version), number) << version;
}

TEST(Text, ConvertsUtf8OrRefusesIt) {
    std::vector<uint16_t> units;
    EXPECT_TRUE(UTF8ToUTF16String("aä€\U0001F600", units));
    EXPECT_THAT(units, ElementsAre('a', 0xE4, 0x20AC, 0xD83D, 0xDE00));
    EXPECT_TRUE(UTF8ToUTF16String("ab\xE2\x82", units)) << "the end may cut off a character";
    EXPECT_THAT(units, ElementsAre('a', 'b'));

    const char* const illFormed[] = {
        "ab\xC0",           // never a first byte
        "\xC1\x81",         // longer than needed
        "\xE0\x9F\xBF",     // longer than needed
        "\xF0\x8F\xBF\xBF", // longer than needed
        "\xED\xA0\x80",     // a surrogate
        "\xF4\x90\x80\x80", // beyond the last character
        "a\x80",            // a continuation of nothing
        "\xE2\x82zz",       // not continued
    };
    for (const char* text : illFormed) {
        EXPECT_FALSE(UTF8ToUTF16String(text, units)) << testing::PrintToString(text);
        EXPECT_THAT(units, IsEmpty());
    }
}

TEST(Text, GuidsAreWrittenLowestDigitFirst) {
    EXPECT_EQ(FormatGUIDHex({{0x12345678, 0, 0xABCDEF01, 0xF}}), "876543210000000010fedcbaf0000000");
    EXPECT_NE(CreateGUID(), CreateGUID());
}

TEST(Text, WrongNamesAreAnsweredWithTheNearest) {
    EXPECT_EQ(SuggestName("m_mas", {"m_Drag", "m_Mass", "m_Name"}), " Did you mean 'm_Mass'?");
    EXPECT_EQ(SuggestName("weight", {"m_Drag", "m_Mass"}), " Possible here: m_Drag, m_Mass");
    EXPECT_EQ(SuggestName("gif", {"it", "png"}), " Possible here: it, png") << "all short names are alike";
    EXPECT_EQ(SuggestName("weight", {}), "");
    std::vector<std::string> many(20, "m_InertiaTensorRotation");
    many.emplace_back("m_Height");
    EXPECT_THAT(SuggestName("weight", many), testing::StartsWith(" Possible here: m_Height, "));
}
