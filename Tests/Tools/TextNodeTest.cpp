#include "Tools/TextNode.h"

#include "Runtime/Utilities/File.h"

#include <gmock/gmock.h>

#include <random>

using namespace Nuvak;

using testing::ElementsAre;
using testing::IsEmpty;

TEST(TextNode, AnyTextSurvivesPrintingAndParsing) {
    std::vector<std::string> texts = {"",
                                      "~",
                                      "null",
                                      "true",
                                      "a: b",
                                      "a #b",
                                      "- a",
                                      "-3",
                                      "-",
                                      "-x",
                                      "[a]",
                                      "a, b",
                                      "two\n",
                                      "a\nb",
                                      "a\n\nb\n",
                                      " a\nb",
                                      "a\n\n",
                                      "a\n  b\n \nc",
                                      "tab\tin",
                                      "\"q\" \\",
                                      "don't",
                                      "a:",
                                      "--- # x",
                                      "\xC3\xA9t\xC3\xA9",
                                      "\xFF\x01",
                                      "end ",
                                      std::string(1, '\0'),
                                      "\xEF\xBB\xBF",
                                      "\xE2\x80\xA8x"};
    std::mt19937 random(1);
    constexpr std::string_view kLetters = "ab :#-,[]{}\"'\\\n\t|>&*!%@`?~=/.0\x7F\xC3\xA9";
    for (int i = 0; i < 5000; ++i) {
        std::string& text = texts.emplace_back();
        for (size_t size = random() % 12; text.size() < size;) text += kLetters[random() % kLetters.size()];
    }
    for (const std::string& text : texts) {
        TextNode node = TextNode::Map();
        node.Add("plain", TextNode::Scalar(text));
        node.Add("list", TextNode::List()).Add(TextNode::Scalar(text));
        node.Add("map", TextNode::Map()).Add(text, TextNode::Scalar(text));
        node.children.back().isFlow = text.size() % 2;
        ContentErrors errors;
        const std::string printed = PrintText(node);
        EXPECT_EQ(ParseText(printed, "", errors), node) << printed;
        EXPECT_THAT(errors.GetMessages(), IsEmpty()) << printed;
    }
}

TEST(TextNode, MistakesNameTheirLine) {
    const std::pair<const char*, const char*> cases[] = {
        {"a: 1\nb: [1, 2\nc: 3", "F:3: This isn't well-formed YAML: end of sequence flow not found."},
        {"a: 'ü'\nb: \"x\\\"\nc: 3\n", "F:2: This isn't well-formed YAML: this quote is never closed."},
        {"- 'it''s\n- 2\n", "F:1: This isn't well-formed YAML: this quote is never closed."},
        {"a: 1\nb: 2\na: 3", "F:3: 'a' stands here twice."},
        {"a: &x 1\nb: *x", "F:2: This isn't well-formed YAML: aliases aren't used here: write the value out."},
        {"a: !colour red", "F:1: This isn't well-formed YAML: tags aren't used here."},
        {"a: 1\n---\nb: 2", "F:3: A second document begins here: each file holds one."},
        {"? [a]\n: 1", "F:1: This isn't well-formed YAML: expected a name before the ':'."},
    };
    for (const auto& [text, message] : cases) {
        ContentErrors errors;
        ParseText(text, "F", errors);
        EXPECT_THAT(errors.GetMessages(), ElementsAre(message)) << text;
    }
}

TEST(TextNode, WrongNamesAreAnsweredWithTheNearest) {
    EXPECT_EQ(SuggestName("m_mas", {"m_Drag", "m_Mass", "m_Name"}), " Did you mean 'm_Mass'?");
    EXPECT_EQ(SuggestName("weight", {"m_Drag", "m_Mass"}), " Possible here: m_Drag, m_Mass");
    EXPECT_EQ(SuggestName("weight", {}), "");
    std::vector<std::string> many(20, "m_InertiaTensorRotation");
    many.emplace_back("m_Height");
    EXPECT_THAT(SuggestName("weight", many), testing::StartsWith(" Possible here: m_Height, "));
}
