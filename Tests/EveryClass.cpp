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
    if (field.father && (field.children.empty() || field.type == "string" || field.type == "FastPropertyName"))
        return DescribeValue(field);

    if (const TypeTree* element = FindTypeTreeByPath(field, "Array.data")) {
        if (element->byteSize == 1 && element->children.empty() && element->type != "bool")
            return TextNode::Scalar(EncodeBase64("bytes"));
        TextNode list = TextNode::List();
        const Values values = m_Values;
        if (element->children.empty() || element->type == "string") m_Values = kOtherValues; // has to be written
        list.Add(Describe(*element));
        m_Values = values;
        return list;
    }
    TextNode fields = TextNode::Map();
    for (const auto& child : field.children)
        if (TextNode value = Describe(*child); value.kind != TextNode::Kind::Null) fields.Add(child->name, value);
    return fields;
}

TextNode EveryClass::DescribeValue(const TypeTree& field) {
    if (m_Values == kDefaultValues) return {};
    const std::string number = std::to_string(++m_Count % 127);
    if (field.type == "bool") return TextNode::Scalar(m_Count % 2 ? "true" : "false");
    if (field.type == "float") return TextNode::Scalar("-" + number + ".1");
    return TextNode::Scalar(field.children.empty() ? number : "Text: " + std::to_string(m_Count));
}

TextNode EveryClass::DescribePointer(std::string_view targetClass) const {
    const std::string className = ChooseClass(targetClass);
    if (className.empty()) return {};
    const int classID = ClassNameToID(className);
    if (classID == Nuvak::GameObject::kClassID) return TextNode::Scalar(kPrefab);
    if (classID != -1 && IsDerivedFromClassID(classID, NamedObject::kClassID))
        return TextNode::Scalar(GetAssetPath(className));
    return TextNode::Scalar((m_IsInPrefab ? ".." : kPrefab) + ("/" + className + ":" + className));
}
