// The text of Content is YAML. A TextNode is one value of it with its place in the file, so that whoever finds a
// mistake later can say where it stands. Aliases and tags are refused: every value stands where it is used.
#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

struct TextNode {
    enum class Kind { Null, Scalar, List, Map };

    TextNode() = default;
    explicit TextNode(Kind nodeKind, std::string text = {}) : kind(nodeKind), scalar(std::move(text)) {}

    Kind kind = Kind::Null;
    std::string key; ///< of an entry of a map
    std::string scalar;
    std::vector<TextNode> children; ///< of a list or a map, in the order of the text
    bool isFlow = true;             ///< written in one line if it fits

    std::shared_ptr<const std::string> file; ///< null for values that no file holds
    int line = 0;                            ///< of the key, or of the value without one

    /// The entry of a map, or null.
    const TextNode* Find(std::string_view entryKey) const;

    TextNode& Add(TextNode child) { return children.emplace_back(std::move(child)); }
    TextNode& Add(std::string entryKey, TextNode value);

    static TextNode Scalar(std::string text) { return TextNode(Kind::Scalar, std::move(text)); }
    static TextNode List() { return TextNode(Kind::List); }
    static TextNode Map() { return TextNode(Kind::Map); }

    /// Whether both say the same, wherever they stand.
    bool operator==(const TextNode& other) const;
};

/// Collects the mistakes in content, so that one run shows them all.
class ContentErrors {
public:
    void Add(const TextNode& where, std::string_view message);
    void Add(std::string_view file, int line, std::string_view message);
    void Add(const ContentErrors& others);

    const std::vector<std::string>& GetMessages() const { return m_Messages; }
    bool IsEmpty() const { return m_Messages.empty(); }

private:
    void AddOnce(const std::string& message);

    std::vector<std::string> m_Messages; // "Content/Levels/Hills.yaml:12: ..."
};

std::string EncodeBase64(std::string_view bytes);
/// Nothing unless the whole text is base64. It may be broken into lines.
std::optional<std::string> DecodeBase64(const std::string& text);

/// The one value that a text holds. A mistake in its form is an error and gives null. Lines count from `firstLine`.
TextNode ParseText(std::string_view text, const std::string& file, ContentErrors& errors, int firstLine = 1);

/// The text of a value, as a person would write it. Parsed, it gives an equal value.
std::string PrintText(const TextNode& node);

} // namespace Nuvak
