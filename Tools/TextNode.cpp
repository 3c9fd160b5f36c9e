#include "Tools/TextNode.h"

#include "Runtime/Utilities/Text.h"

#include <yaml-cpp/binary.h>
#include <yaml-cpp/eventhandler.h>
#include <yaml-cpp/exceptions.h>
#include <yaml-cpp/parser.h>

#include <algorithm>
#include <sstream>

namespace Nuvak {

const TextNode* TextNode::Find(std::string_view entryKey) const {
    if (kind != Kind::Map) return nullptr;
    const auto entry = std::ranges::find(children, entryKey, &TextNode::key);
    return entry == children.end() ? nullptr : &*entry;
}

TextNode& TextNode::Add(std::string entryKey, TextNode value) {
    value.key = std::move(entryKey);
    return Add(std::move(value));
}

bool TextNode::operator==(const TextNode& other) const {
    return kind == other.kind && key == other.key && scalar == other.scalar && children == other.children;
}

// Errors

void ContentErrors::Add(const TextNode& where, std::string_view message) {
    Add(where.file ? *where.file : "", where.line, message);
}

void ContentErrors::Add(std::string_view file, int line, std::string_view message) {
    std::string text(file);
    if (line > 0) text += ":" + std::to_string(line);
    AddOnce(text.append(": ").append(message));
}

void ContentErrors::Add(const ContentErrors& others) {
    for (const std::string& message : others.m_Messages) AddOnce(message);
}

/// What is used in several places is often wrong in all of them.
void ContentErrors::AddOnce(const std::string& message) {
    if (std::ranges::find(m_Messages, message) == m_Messages.end()) m_Messages.push_back(message);
}

// Bytes

std::string EncodeBase64(std::string_view bytes) {
    return YAML::EncodeBase64(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
}

std::optional<std::string> DecodeBase64(const std::string& text) {
    std::string letters = text;
    std::erase_if(letters, [](char c) { return c == ' ' || c == '\n'; });
    if (std::ranges::any_of(letters, [](char c) { return c & 0x80; })) return {}; // the decoder has no table for them
    const std::vector<unsigned char> decoded = YAML::DecodeBase64(letters);
    std::string bytes(decoded.begin(), decoded.end());
    if (EncodeBase64(bytes) != letters) return {}; // the decoder drops what it can't use
    return bytes;
}

// Reading

namespace {

/// The parser takes the end of the text for the end of a quote.
bool IsUnclosedQuote(std::string_view text) {
    if (!text.starts_with('"') && !text.starts_with('\'')) return false;
    for (size_t i = 1; i < text.size(); ++i) {
        const bool escapesNext = text[0] == '"' ? text[i] == '\\' : text.substr(i, 2) == "''";
        if (escapesNext)
            ++i;
        else if (text[i] == text[0])
            return false;
    }
    return true;
}

/// What an error of the parser means to whoever writes such texts.
std::string ExplainParserError(const std::string& error) {
    namespace Errors = YAML::ErrorMsg;
    static const std::pair<std::string_view, const char*> kExplanations[] = {
        {Errors::END_OF_MAP, "this doesn't go on with the lines above, which have the form 'name: value' and all begin "
                             "in the same column"},
        {Errors::END_OF_SEQ, "this doesn't go on with the list above, whose lines begin with '- ' in the same column"},
        {Errors::MAP_VALUE, "this ':' is one too many. The line may be indented too far, the one above may lack a "
                            "space behind its ':', or a text with ': ' in it may lack its quotes"},
        {Errors::BLOCK_ENTRY, "a '- ' begins a line of its own"},
        {Errors::FLOW_END, "this ']' or '}' closes nothing that is open"},
        {Errors::UNKNOWN_TOKEN, "a text that begins like this needs quotes"},
    };
    for (const auto& [theirs, ours] : kExplanations)
        if (error == theirs) return ours;
    return error;
}

class TextNodeBuilder final : public YAML::EventHandler {
public:
    TextNodeBuilder(std::string_view text, const std::string& file, int firstLine, ContentErrors& errors)
        : m_Text(text), m_File(std::make_shared<const std::string>(file)), m_FirstLine(firstLine), m_Errors(errors) {
        m_Root.file = m_File; // an empty text has a place too
        m_Root.line = firstLine;
    }

    TextNode TakeRoot() { return std::move(m_Root); }

    /// The line where the text went wrong, and how.
    std::pair<int, std::string> Explain(const YAML::Exception& error) const {
        if (error.msg != YAML::ErrorMsg::END_OF_MAP_FLOW && error.msg != YAML::ErrorMsg::END_OF_SEQ_FLOW) {
            const int line = std::max(0, error.mark.line);
            for (const int near : {line, line + 1}) // a tab leads the parser astray in many ways
                if (IsIndentedWithTab(near))
                    return {m_FirstLine + near, "lines are indented with spaces, not with tabs"};
            return {m_FirstLine + line, ExplainParserError(error.msg)};
        }
        const TextNode& open = *m_Open.back().node;
        const std::string close = open.kind == TextNode::Kind::Map ? "'}'" : "']'";
        if (open.children.empty()) return {open.line, "expected " + close};
        const TextNode& last = open.children.back();
        return {last.line, "expected ',' or " + close + " behind " +
                               (last.key.empty() ? "'" + last.scalar + "'" : "the value of '" + last.key + "'") +
                               ". A text with ': ' or ' #' in it needs quotes"};
    }

    void OnDocumentStart(const YAML::Mark&) override {}
    void OnDocumentEnd() override {}

    void OnNull(const YAML::Mark& mark, YAML::anchor_t) override { AddValue(mark, {}); }

    void OnAlias(const YAML::Mark& mark, YAML::anchor_t) override {
        throw YAML::ParserException(mark, "aliases aren't used here: write the value out");
    }

    void OnScalar(const YAML::Mark& mark, const std::string& tag, YAML::anchor_t, const std::string& value) override {
        if (tag == "tag:yaml.org,2002:binary") {
            const std::optional<std::string> bytes = DecodeBase64(value);
            if (!bytes) throw YAML::ParserException(mark, "expected base64 after !!binary");
            AddValue(mark, TextNode::Scalar(*bytes));
        } else if (tag != "?" && tag != "!") // plain and quoted
            throw YAML::ParserException(mark, "tags aren't used here");
        else if (tag == "!" && IsUnclosedQuote(m_Text.substr(std::min<size_t>(mark.pos, m_Text.size()))))
            throw YAML::ParserException(mark, "this quote is never closed");
        else
            AddValue(mark, TextNode::Scalar(value));
    }

    void OnSequenceStart(const YAML::Mark& mark, const std::string&, YAML::anchor_t,
                         YAML::EmitterStyle::value style) override {
        Open(mark, TextNode::List(), style);
    }
    void OnSequenceEnd() override { m_Open.pop_back(); }

    void OnMapStart(const YAML::Mark& mark, const std::string&, YAML::anchor_t,
                    YAML::EmitterStyle::value style) override {
        Open(mark, TextNode::Map(), style);
    }
    void OnMapEnd() override { m_Open.pop_back(); }

private:
    bool IsIndentedWithTab(int line) const {
        std::istringstream lines{std::string(m_Text)};
        std::string text;
        for (int i = 0; i <= line; ++i) std::getline(lines, text);
        return lines && text.find('\t') < text.find_first_not_of(" \t");
    }

    struct OpenNode {
        TextNode* node;
        std::optional<TextNode> key = {}; // of a map, when its value comes next
    };

    void Open(const YAML::Mark& mark, TextNode node, YAML::EmitterStyle::value style) {
        node.isFlow = style == YAML::EmitterStyle::Flow;
        m_Open.push_back({.node = &AddValue(mark, std::move(node))});
    }

    TextNode& AddValue(const YAML::Mark& mark, TextNode node) {
        node.file = m_File;
        node.line = m_FirstLine + mark.line;
        if (m_Open.empty()) return m_Root = std::move(node);

        OpenNode& father = m_Open.back();
        if (father.node->kind == TextNode::Kind::List) return father.node->Add(std::move(node));
        if (!father.key) {
            if (!node.isFlow || node.kind == TextNode::Kind::Null)
                throw YAML::ParserException(mark, "expected a name before the ':'");
            if (node.kind != TextNode::Kind::Scalar) // the parser takes one without an end for a name
                throw YAML::ParserException(mark, "this '{' or '[' is never closed, or stands in the place of a name");
            if (father.node->Find(node.scalar)) m_Errors.Add(node, "'" + node.scalar + "' stands here twice.");
            return father.key.emplace(std::move(node));
        }
        node.line = father.key->line;
        node.key = std::move(father.key->scalar);
        father.key.reset();
        return father.node->Add(std::move(node));
    }

    std::string_view m_Text;
    std::shared_ptr<const std::string> m_File;
    int m_FirstLine;
    ContentErrors& m_Errors;
    TextNode m_Root;
    std::vector<OpenNode> m_Open;
};

} // namespace

TextNode ParseText(std::string_view text, const std::string& file, ContentErrors& errors, int firstLine) {
    constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF"; // the parser's positions don't count it
    if (text.starts_with(kByteOrderMark)) text.remove_prefix(kByteOrderMark.size());
    TextNodeBuilder builder(text, file, firstLine, errors);
    try {
        std::istringstream stream{std::string(text)};
        YAML::Parser parser(stream);
        parser.HandleNextDocument(builder);
        TextNode root = builder.TakeRoot();
        if (parser.HandleNextDocument(builder))
            errors.Add(builder.TakeRoot(),
                       "A second document begins here: each file holds one, whose names begin in the same column.");
        return root;
    } catch (const YAML::Exception& error) {
        const auto [line, reason] = builder.Explain(error);
        errors.Add(file, line, "This isn't well-formed YAML: " + reason + ".");
        return {};
    }
}

// Printing

namespace {

constexpr size_t kLineLength = 120;

bool IsWellFormedUTF8(const std::string& text) {
    std::vector<uint16_t> units;
    return UTF8ToUTF16String(text + ' ', units); // at the very end, half a character would pass
}

bool IsControl(char c) { return static_cast<unsigned char>(c) < ' ' || c == 0x7F; }

/// Whether a text means itself without quotes.
bool IsPlain(const std::string& text) {
    constexpr std::string_view kSpecialStarts = "!&*-?:,[]{}#|>@`\"'% ";
    constexpr std::string_view kNulls[] = {"~", "null", "Null", "NULL"};
    if (text.empty() || std::ranges::find(kNulls, text) != std::end(kNulls) || text.ends_with(' ') ||
        text.ends_with(':') || std::ranges::any_of(text, IsControl) || text.find(": ") != text.npos ||
        text.find(" #") != text.npos || text.find_first_of(",[]{}?") != text.npos)
        return false;
    const bool startsNegativeNumber = text.size() > 1 && text[0] == '-' && (text[1] == '.' || std::isdigit(text[1]));
    return startsNegativeNumber || kSpecialStarts.find(text[0]) == kSpecialStarts.npos;
}

std::string Quote(const std::string& text) {
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\')
            quoted.append("\\") += c;
        else if (c == '\n')
            quoted += "\\n";
        else if (IsControl(c))
            quoted += FormatString("\\x%02X", c);
        else
            quoted += c;
    }
    return quoted + "\"";
}

std::string PrintScalar(const std::string& text) {
    if (!IsWellFormedUTF8(text)) return "!!binary " + EncodeBase64(text);
    return IsPlain(text) ? text : Quote(text);
}

/// Whether nothing in a value asks for lines of its own.
bool CanBeInOneLine(const TextNode& node) {
    return node.children.empty() || (node.isFlow && std::ranges::all_of(node.children, CanBeInOneLine));
}

std::string PrintInOneLine(const TextNode& node) {
    if (node.kind == TextNode::Kind::Null) return "~";
    if (node.kind == TextNode::Kind::Scalar) return PrintScalar(node.scalar);
    const bool isMap = node.kind == TextNode::Kind::Map;
    std::string line;
    for (const TextNode& child : node.children) {
        if (!line.empty()) line += ", ";
        if (isMap) line += PrintScalar(child.key) + ": ";
        line += PrintInOneLine(child);
    }
    return isMap ? "{" + line + "}" : "[" + line + "]";
}

/// Whether a text of several lines can stand as it is, indented, below a '|'.
bool CanBeLiteral(const std::string& text) {
    return text.find('\n') != text.npos && text[0] != ' ' && text[0] != '\n' && text[0] != '\t' &&
           !text.ends_with("\n\n") && IsWellFormedUTF8(text) &&
           std::ranges::none_of(text, [](char c) { return IsControl(c) && c != '\n' && c != '\t'; });
}

void PrintLines(const TextNode& node, size_t indent, std::string& output);

/// Prints a value behind its key or its dash, which end at the given column.
void PrintValue(const TextNode& node, bool isBehindKey, size_t indent, std::string& output) {
    const size_t column = output.size() - (output.rfind('\n') + 1);
    if (node.kind == TextNode::Kind::Scalar && CanBeLiteral(node.scalar)) {
        output += node.scalar.ends_with('\n') ? " |\n" : " |-\n";
        std::istringstream lines(node.scalar);
        for (std::string line; std::getline(lines, line);)
            output += (line.empty() ? "" : std::string(indent, ' ') + line) + "\n";
        return;
    }
    if (CanBeInOneLine(node)) {
        const std::string line = PrintInOneLine(node);
        if (node.children.empty() || column + 1 + line.size() <= kLineLength) {
            output += " " + line + "\n";
            return;
        }
    }
    output += isBehindKey ? "\n" + std::string(indent, ' ') : " ";
    PrintLines(node, indent, output);
}

/// Prints a list or a map with one line or more for each entry. The first line has its indent already.
void PrintLines(const TextNode& node, size_t indent, std::string& output) {
    for (const TextNode& child : node.children) {
        if (&child != &node.children.front()) output.append(indent, ' ');
        const bool isEntry = node.kind == TextNode::Kind::Map;
        output += isEntry ? PrintScalar(child.key) + ":" : "-";
        PrintValue(child, isEntry, indent + 2, output);
    }
}

} // namespace

std::string PrintText(const TextNode& node) {
    std::string output;
    if (node.children.empty())
        output = PrintInOneLine(node) + "\n";
    else
        PrintLines(node, 0, output);
    return output;
}

} // namespace Nuvak
