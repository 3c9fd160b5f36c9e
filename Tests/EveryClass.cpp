#include "Tests/EveryClass.h"

#include "Runtime/BaseClasses/GameObject.h"
#include "Tools/ContentFiles.h"
#include "Tools/ContentTree.h"

#include <algorithm>

static std::string GetAssetPath(const std::string& className) { return "Models/" + className; }

static TextNode MakeEntry(const std::string& name, TextNode value) {
    TextNode entry = TextNode::Map();
    entry.Add(name, std::move(value));
    return entry;
}

/// A number, a truth value or a text.
static bool IsValue(const TypeTree& field) {
    return (field.children.empty() && field.byteSize > 0) || field.type == "string" || field.type == "FastPropertyName";
}

/// The class itself, or the first that can be made in its place. Empty when there is none.
static std::string ChooseClass(std::string_view className) {
    const RegisteredClass* record = FindRegisteredClass(ClassNameToID(className));
    const std::vector<std::string> names = ListClassNames(record ? className : "MonoBehaviour");
    if (std::ranges::find(names, className) != names.end()) return std::string(className);
    return record && !names.empty() ? names.front() : "";
}

std::string EveryClass::DescribeAssets() {
    TextNode children = TextNode::List();
    m_IsInPrefab = true;
    for (const std::string& className : ListClassNames("Component")) {
        TextNode components = TextNode::List();
        AddComponent(components, className);
        children.Add(MakeEntry(className, MakeEntry("components", std::move(components))));
    }
    m_IsInPrefab = false;

    std::string text = PrintAssetHeader(kPrefab) + PrintText(MakeEntry("Components", MakeEntry("children", children)));
    for (const std::string& className : ListClassNames("NamedObject"))
        text += PrintAssetHeader(GetAssetPath(className)) + PrintText(MakeEntry(className, DescribeFields(className)));
    return text;
}

std::string EveryClass::DescribeResources() {
    TextNode resources = MakeEntry("components", TextNode::Scalar(kPrefab));
    for (const std::string& className : ListClassNames("NamedObject"))
        resources.Add(className, TextNode::Scalar(GetAssetPath(className)));
    return PrintText(MakeEntry("ResourceManager", MakeEntry("m_Container", std::move(resources))));
}

void EveryClass::AddComponent(TextNode& components, const std::string& className) {
    if (std::ranges::any_of(components.children, [&](const TextNode& other) { return other.Find(className); })) return;
    components.Add(MakeEntry(className, DescribeFields(className)));
    for (const std::string& required : m_Layouts.Find(className)->required)
        AddComponent(components, ChooseClass(required));
}

TextNode EveryClass::DescribeFields(std::string_view className) {
    const ClassLayout& layout = *m_Layouts.Find(className);
    TextNode fields = Describe(layout.fields);
    std::erase_if(fields.children, [&](const TextNode& field) {
        return std::ranges::find(kStructureFields, field.key) != kStructureFields.end() ||
               (layout.IsA("MonoBehaviour") && field.key == "m_Script");
    });
    return fields;
}

/// Null for a field that keeps its default.
TextNode EveryClass::Describe(const TypeTree& field) {
    if (field.type.starts_with("PPtr<")) return DescribePointer(field.type.substr(5, field.type.size() - 6));
    if (IsValue(field)) return m_Values == kDefaultValues ? TextNode() : InventValue(field);
    if (const TypeTree* element = FindTypeTreeByPath(field, "Array.data")) return DescribeArray(*element);

    TextNode fields = TextNode::Map();
    for (const auto& child : field.children)
        if (TextNode value = Describe(*child); value.kind != TextNode::Kind::Null) fields.Add(child->name, value);
    return fields;
}

TextNode EveryClass::DescribeArray(const TypeTree& element) {
    const size_t count = m_Values == kDefaultValues ? 1 : 1 + m_Random() % 3;
    if (element.byteSize == 1 && element.children.empty())
        return TextNode::Scalar(EncodeBase64(std::string(count, '\xFF')));
    TextNode list = TextNode::List();
    while (list.children.size() < count) list.Add(IsValue(element) ? InventValue(element) : Describe(element));
    return list;
}

TextNode EveryClass::InventValue(const TypeTree& field) {
    const std::string number = std::to_string(m_Random() % 100);
    if (field.type == "bool") return TextNode::Scalar(m_Random() % 2 ? "true" : "false");
    if (field.type == "float") return TextNode::Scalar("-" + number + ".1");
    if (field.children.empty()) return TextNode::Scalar(number);
    if (field.names.list) return TextNode::Scalar(std::string(field.names.list().back().name));
    std::string text(m_Random() % 4, '#');
    return TextNode::Scalar(text + std::to_string(m_Random())); // names of tags must differ
}

TextNode EveryClass::DescribePointer(std::string_view targetClass) const {
    const std::string className = ChooseClass(targetClass);
    if (className.empty()) return {};
    const int classID = ClassNameToID(className);
    // Not the whole prefab: scripts copy what they point to, and their copies would do so again.
    if (classID == GameObject::kClassID) return TextNode::Scalar(kPrefab + std::string("/Transform"));
    if (classID != -1 && IsDerivedFromClassID(classID, NamedObject::kClassID))
        return TextNode::Scalar(GetAssetPath(className));
    return TextNode::Scalar((m_IsInPrefab ? ".." : kPrefab) + ("/" + className + ":" + className));
}
