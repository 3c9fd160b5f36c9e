// The forms that texts of content share: lists of named items, mappings with known keys, one text laid over another.
#pragma once

#include "Tools/TextNode.h"

namespace Nuvak {

/// An item of a list such as `Rigidbody: {m_Mass: 30}`, or the name alone.
struct NamedItem {
    std::string name;
    const TextNode& body;
    const TextNode& place;
};

NamedItem ReadNamedItem(const TextNode& item, ContentErrors& errors);
/// The items of a list, or the entries of a mapping.
std::vector<NamedItem> ReadNamedItems(const TextNode& text, ContentErrors& errors);
/// Empty for null.
const std::vector<TextNode>& ReadList(const TextNode* list, ContentErrors& errors);

/// Reports every key but the possible ones: "<complaint> 'key'. Did you mean ...?"
void CheckKeys(const TextNode& text, const std::vector<std::string>& possible, std::string_view complaint,
               ContentErrors& errors);

/// Changes what `changes` names and keeps the rest, at any depth. A list or a plain value replaces what was there. A
/// mapping over a list changes single items: `{a: 0.5}` of a colour, `{y: 3}` of a vector, others by their names.
void LayOver(TextNode& text, const TextNode& changes, ContentErrors& errors);

} // namespace Nuvak
