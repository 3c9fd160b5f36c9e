#include "Tools/TextForms.h"

#include "Runtime/Utilities/SuggestName.h"

#include <algorithm>

namespace Nuvak {

NamedItem ReadNamedItem(const TextNode& item, ContentErrors& errors) {
    static const TextNode kNoBody;
    if (item.kind == TextNode::Kind::Scalar) return {item.scalar, kNoBody, item};
    if (item.kind == TextNode::Kind::Map && item.children.size() == 1)
        return {item.children[0].key, item.children[0], item};
    errors.Add(item, "Expected one name, with what belongs to it indented further: 'Name: ...'.");
    return {"", kNoBody, item};
}

std::vector<NamedItem> ReadNamedItems(const TextNode& text, ContentErrors& errors) {
    std::vector<NamedItem> items;
    if (text.kind == TextNode::Kind::Map)
        for (const TextNode& entry : text.children) items.push_back({entry.key, entry, entry});
    else if (text.kind != TextNode::Kind::Null)
        for (const TextNode& item : ReadList(&text, errors)) items.push_back(ReadNamedItem(item, errors));
    return items;
}

const std::vector<TextNode>& ReadList(const TextNode* list, ContentErrors& errors) {
    static const std::vector<TextNode> kNone;
    if (!list) return kNone;
    if (list->kind == TextNode::Kind::List) return list->children;
    errors.Add(*list, "Expected a list: lines that begin with '- '.");
    return kNone;
}

void CheckKeys(const TextNode& text, const std::vector<std::string>& possible, std::string_view complaint,
               ContentErrors& errors) {
    if (text.kind == TextNode::Kind::Scalar || text.kind == TextNode::Kind::List)
        return errors.Add(text, "Expected '" + possible.front() + ": ...'.");
    for (const TextNode& entry : text.children)
        if (std::ranges::find(possible, entry.key) == possible.end())
            errors.Add(entry, std::string(complaint) + " '" + entry.key + "'." + SuggestName(entry.key, possible));
}

/// What an item of a list is called: `Name: ...`, `{m_Name: Name, ...}` or `{name: Name, ...}`.
static TextNode* FindItem(TextNode& list, const std::string& name) {
    for (TextNode& item : list.children) {
        if (item.children.size() == 1 && item.children[0].key == name) return &item.children[0];
        for (const std::string_view key : {"m_Name", "name"})
            if (const TextNode* itemName = item.Find(key); itemName && itemName->scalar == name) return &item;
    }
    const size_t axis = std::min(std::string_view("xyzw").find(name), std::string_view("rgba").find(name));
    return name.size() == 1 && axis < list.children.size() ? &list.children[axis] : nullptr;
}

void LayOver(TextNode& text, const TextNode& changes, ContentErrors& errors) {
    if (changes.kind == TextNode::Kind::Null && text.kind == TextNode::Kind::Map) return;
    if (changes.kind == TextNode::Kind::Map && text.kind == TextNode::Kind::Scalar)
        return errors.Add(changes, "Expected a whole value in the place of '" + text.scalar + "'.");
    if (changes.kind != TextNode::Kind::Map || text.children.empty()) {
        const std::string key = text.key;
        text = changes;
        text.key = key;
        return;
    }
    for (const TextNode& change : changes.children) {
        if (text.kind == TextNode::Kind::Map) {
            const auto entry = std::ranges::find(text.children, change.key, &TextNode::key);
            if (entry == text.children.end())
                text.Add(change);
            else
                LayOver(*entry, change, errors);
        } else if (TextNode* item = FindItem(text, change.key))
            LayOver(*item, change, errors);
        else
            errors.Add(change, "The list that this changes has no '" + change.key + "'.");
    }
}

} // namespace Nuvak
