#include "Tools/FieldList.h"

#include "Tools/ContentTree.h"
#include "Tools/FieldText.h"

#include <algorithm>

namespace Nuvak {

namespace {

/// "m_Mass: 1"
std::string PrintEntry(const std::string& name, TextNode value) {
    TextNode entry = TextNode::Map();
    entry.Add(name, std::move(value));
    std::string text = PrintText(entry);
    text.pop_back();
    return text;
}

std::string JoinNames(FieldNames names) {
    std::string list = names.areBits ? "any of " : "one of ";
    for (const EnumName& entry : names.list()) list += std::string(entry.name) + ", ";
    return list.substr(0, list.size() - 2);
}

/// What else a field may hold, where its default doesn't show that.
std::string DescribeChoice(const TypeTree& field) {
    if (field.type.starts_with("PPtr<"))
        return "the path of " + WithArticle(field.type.substr(5, field.type.size() - 6));
    if (field.names.list) return JoinNames(field.names);
    if (field.type == "BitField") return "a list of layers";
    if (field.type == "LayerPairs") return "those that don't touch, like {Water: [Default, Water]}";
    if (field.children.empty() || !field.children[0]->isArray || field.type == "string") return "";

    const TypeTree& array = *field.children[0];
    const TypeTree& element = *array.children[1];
    if (element.children.empty() && element.byteSize == 1) return "bytes as base64";
    if (const std::string choice = DescribeChoice(element); !choice.empty()) return "a list, each " + choice;
    TextNode example = TextNode::List();
    example.Add(DescribeValue(element, array.defaultElement));
    const std::string text = PrintEntry("a list like", std::move(example));
    return text.find('\n') == text.npos ? text : "a list";
}

/// Vectors, colours and the like stand in one line.
bool IsGroup(const TypeTree& field, const TextNode& value) {
    return value.kind == TextNode::Kind::Map &&
           std::ranges::any_of(field.children, [](const auto& child) { return child->type != "float"; });
}

void AddFields(const TypeTree& fields, const TextNode& values, const std::string& indent, std::string& output) {
    for (const auto& field : fields.children) {
        const TextNode* value = values.Find(field->name);
        if (!value) continue;
        const std::string choice = DescribeChoice(*field);
        if (choice.empty() && IsGroup(*field, *value)) {
            output += indent + field->name + ":\n";
            AddFields(*field, *value, indent + "  ", output);
        } else
            output += indent + PrintEntry(field->name, *value) + (choice.empty() ? "" : " # " + choice) + "\n";
    }
}

} // namespace

std::string ListFields(const ClassLayout& layout) {
    TextNode values = DescribeValue(layout.fields, layout.defaults);
    const std::vector<std::string> names = ListTextFields(layout.fields);
    std::erase_if(values.children, [&](const TextNode& value) { return std::ranges::count(names, value.key) == 0; });
    std::string output = layout.name + ":\n";
    AddFields(layout.fields, values, "  ", output);
    return output;
}

} // namespace Nuvak
