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
    const std::string quotes = "A text with ': ' or ' #' in it needs quotes.";
    const std::pair<const char*, std::string> cases[] = {
        {"a: 1\nb: [1, 2\nc: 3", "F:2: This isn't well-formed YAML: expected ',' or ']' behind '2 c'. " + quotes},
        {"a:\n  b: {c: #ff8000}\n",
         "F:2: This isn't well-formed YAML: expected ',' or '}' behind the value of 'c'. " + quotes},
        {"{a: 1\n", "F:1: This isn't well-formed YAML: this '{' or '[' is never closed, or stands in the place of a "
                    "name."},
        {"a:\n  b: 1\n\tc: 2", "F:3: This isn't well-formed YAML: lines are indented with spaces, not with tabs."},
        {"a:\n  - b:\n\tc: 2\n    d: 3", "F:3: This isn't well-formed YAML: lines are indented with spaces, not with "
                                         "tabs."},
        {"a:\n  b:1\n  c: 2",
         "F:3: This isn't well-formed YAML: this ':' is one too many. The line may be indented too "
         "far, the one above may lack a space behind its ':', or a text with ': ' in it may lack "
         "its quotes."},
        {"a: 'ü'\nb: \"x\\\"\nc: 3\n", "F:2: This isn't well-formed YAML: this quote is never closed."},
        {"- 'it''s\n- 2\n", "F:1: This isn't well-formed YAML: this quote is never closed."},
        {"a: 1\nb: 2\na: 3", "F:3: 'a' stands here twice."},
        {"a: &x 1\nb: *x", "F:2: This isn't well-formed YAML: aliases aren't used here: write the value out."},
        {"a: !colour red", "F:1: This isn't well-formed YAML: tags aren't used here."},
        {"a: 1\n---\nb: 2",
         "F:3: A second document begins here: each file holds one, whose names begin in the same column."},
        {"{~: 1}", "F:1: This isn't well-formed YAML: expected a name before the ':'."},
    };
    for (const auto& [text, message] : cases) {
        ContentErrors errors;
        ParseText(text, "F", errors);
        EXPECT_THAT(errors.GetMessages(), ElementsAre(message)) << text;
    }
}
