#include "Tools/GameObjectFields.h"

#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Runtime/Utilities/Text.h"

#include <ranges>

namespace Nuvak {

// Layers and tags go by name, those without one by number.

static int ReadLayer(const TextNode& text, ContentErrors& errors) {
    std::vector<std::string> names;
    for (int layer = 0; layer < 32; ++layer) {
        const std::string name(TagManager::GetLayerName(layer));
        if (text.scalar == (name.empty() ? std::to_string(layer) : name)) return layer;
        if (!name.empty()) names.push_back(name);
    }
    errors.Add(text, "There is no layer '" + text.scalar + "'. Project.yaml adds one by 'TagManager: {User Layer 8: " +
                         text.scalar + "}'." + SuggestName(text.scalar, names));
    return 0;
}

static int ReadTag(const TextNode& text, ContentErrors& errors) {
    const int tag = TagManager::FindTagByName(text.scalar);
    if (tag != -1 && !text.scalar.empty()) return tag;
    const int number = ParseInt(text.scalar);
    if (std::to_string(number) == text.scalar && number >= 0 && number <= UINT16_MAX) return number;
    errors.Add(text, "There is no tag '" + text.scalar + "'. Project.yaml adds one by 'TagManager: {tags: [" +
                         text.scalar + "]}'." + SuggestName(text.scalar, TagManager::ListTagNames()));
    return 0;
}

static TextNode ReadOwnKeys(const TextNode& text, ContentErrors& errors) {
    TextNode fields = TextNode::Map();
    if (const TextNode* layer = text.Find("layer"))
        fields.Add("m_Layer", TextNode::Scalar(std::to_string(ReadLayer(*layer, errors))));
    if (const TextNode* tag = text.Find("tag"))
        fields.Add("m_Tag", TextNode::Scalar(std::to_string(ReadTag(*tag, errors))));
    if (const TextNode* isActive = text.Find("active")) fields.Add("m_IsActive", *isActive);
    return fields;
}

void AddGameObjectFields(ContentNode& node, std::deque<TextNode>& texts, ContentErrors& errors) {
    const auto printID = [](const ContentObject& target) { return TextNode::Scalar(std::to_string(target.pathID)); };
    ContentObject& gameObject = node.objects[0];
    TextNode fields = TextNode::Map();
    fields.Add("m_Name", TextNode::Scalar(node.name));
    fields.Add("m_IsActive", TextNode::Scalar("true"));
    TextNode& components = fields.Add("m_Component", TextNode::List());
    for (ContentObject& component : node.objects | std::views::drop(1)) {
        TextNode& entry = components.Add(TextNode::List());
        entry.Add(TextNode::Scalar(std::to_string(component.layout->classID)));
        entry.Add(printID(component));

        TextNode& links = texts.emplace_back(TextNode::Map());
        links.Add("m_GameObject", printID(gameObject));
        if (component.GetClassName() == "Transform") {
            if (node.father && node.father->IsGameObject())
                links.Add("m_Father", printID(*node.father->FindObject("Transform")));
            TextNode& children = links.Add("m_Children", TextNode::List());
            for (const auto& child : node.children) children.Add(printID(*child->FindObject("Transform")));
        }
        component.texts.push_back(&links);
    }
    std::vector<const TextNode*> ownTexts = {&texts.emplace_back(std::move(fields))};
    for (const TextNode* text : gameObject.texts) ownTexts.push_back(&texts.emplace_back(ReadOwnKeys(*text, errors)));
    gameObject.texts = std::move(ownTexts);
}

} // namespace Nuvak
