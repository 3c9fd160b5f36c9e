#include "Tools/GameObjectReader.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Runtime/Utilities/Text.h"

#include <ranges>

namespace Nuvak {

void GameObjectReader::AddChildren(ContentNode& node, const TextNode* list) {
    for (const TextNode& item : ReadList(list, m_Errors)) {
        const NamedItem child = ReadNamedItem(item, m_Errors);
        FillGameObject(node.AddChild(child.name), child.body, item);
    }
}

void GameObjectReader::FillPrefab(ContentNode& root, const std::string& path) {
    const NamedItem prefab = ReadNamedItem(m_Content.assets.at(path).text, m_Errors);
    root.name = prefab.name;
    FillGameObject(root, prefab.body, prefab.place);
}

void GameObjectReader::FillGameObject(ContentNode& node, const TextNode& body, const TextNode& place) {
    const TextNode *const prefab = body.Find("prefab"), *const like = body.Find("like");
    CheckKeys(body, {"layer", "tag", "active", "prefab", "like", "set", "components", "children"},
              "A game object has no", m_Errors);
    if (like) {
        if (prefab) m_Errors.Add(*like, "Expected either 'like' or 'prefab'.");
        FillFromPrefab(node, *like);
        return ChangeGameObject(node, body, place);
    }
    if (prefab)
        FillFromPrefab(node, *prefab);
    else
        node.AddObject(*m_Layouts.Find("GameObject"));
    node.objects[0].texts.push_back(&body);

    const TextNode* components = body.Find("components");
    for (const TextNode& item : ReadList(components, m_Errors)) AddComponent(node, item, prefab);
    if (!node.FindObject("Transform")) {
        const ClassLayout& layout = *m_Layouts.Find("Transform");
        node.objects.insert(node.objects.begin() + 1, {&layout, 0, layout.defaults});
    }
    CheckComponents(node, components ? *components : place);
    AddChildren(node, body.Find("children"));
    SetFields(node, body.Find("set"));
}

void GameObjectReader::AddComponent(ContentNode& node, const TextNode& item, bool isFromPrefab) {
    const NamedItem component = ReadNamedItem(item, m_Errors);
    if (component.name.empty()) return; // reported already
    const ClassLayout* layout = m_Layouts.Find(component.name);
    if (!layout || !layout->IsA("Component")) {
        m_Errors.Add(item, "There is no class of components '" + component.name +
                               "', and no script in Game/Scripts.cpp." +
                               SuggestName(component.name, ListClassNames("Component")));
        return;
    }
    if (component.name == "Transform" && isFromPrefab)
        return m_Errors.Add(item,
                            "The prefab has its Transform. Change it with 'set: {Transform.m_LocalPosition: ...}'.");
    CheckStructureFields(component.body);
    node.AddObject(*layout, &component.body);
}

void GameObjectReader::CheckStructureFields(const TextNode& text) {
    for (const std::string_view field : kStructureFields)
        if (const TextNode* entry = text.Find(field))
            m_Errors.Add(*entry, "'" + entry->key + "' follows from where the object stands.");
}

void GameObjectReader::CheckComponents(const ContentNode& node, const TextNode& place) {
    const auto count = [&](std::string_view kind) {
        return std::ranges::count_if(node.objects, [&](const auto& object) { return object.layout->IsA(kind); });
    };
    for (const ContentObject& object : node.objects | std::views::drop(1)) {
        const std::string& name = object.GetClassName();
        if (count(name) > 1 && !ComponentAllowsMultiple(object.layout->classID))
            m_Errors.Add(place,
                         "'" + node.name + "' has more than one " + name + ". Each further one goes on a child.");
        for (const std::string& required : object.layout->required)
            if (count(required) == 0)
                m_Errors.Add(place, "'" + node.name + "' has " + WithArticle(name) + ", which needs " +
                                        WithArticle(required) + " beside it.");
    }
}

// Prefabs

void GameObjectReader::FillFromPrefab(ContentNode& node, const TextNode& prefab) {
    static const TextNode kNoText;
    const std::string& path = prefab.scalar;
    const bool exists = path.starts_with("Prefabs/") && m_Content.assets.contains(path);
    if (!exists)
        m_Errors.Add(prefab,
                     "There is no prefab '" + path + "'." + SuggestName(path, m_Content.ListAssets("Prefabs/")));
    const bool isWithinItself = std::ranges::find(m_OpenPrefabs, path) != m_OpenPrefabs.end();
    if (isWithinItself) m_Errors.Add(prefab, "The prefab '" + path + "' stands within itself.");
    if (!exists || isWithinItself) return FillGameObject(node, kNoText, prefab);
    m_UsedPrefabs.insert(path);
    m_OpenPrefabs.push_back(path);
    FillGameObject(node, ReadNamedItem(m_Content.assets.at(path).text, m_Errors).body, prefab);
    m_OpenPrefabs.pop_back();
}

void GameObjectReader::ChangeGameObject(ContentNode& node, const TextNode& body, const TextNode& place) {
    node.objects[0].texts.push_back(&body);
    ChangeComponents(node, body.Find("components"));
    CheckComponents(node, place);
    ChangeChildren(node, body.Find("children"));
    SetFields(node, body.Find("set"));
}

/// "Wheel#2" is the second "Wheel".
static std::pair<std::string, size_t> SplitNumber(const std::string& name) {
    const size_t mark = name.rfind('#');
    const int number = mark == name.npos ? 0 : ParseInt(name.substr(mark + 1));
    if (number < 1) return {name, 1};
    return {name.substr(0, mark), number};
}

void GameObjectReader::ChangeComponents(ContentNode& node, const TextNode* list) {
    std::map<std::string, size_t> repeats; // a name that stands again means the next one
    for (const TextNode& item : ReadList(list, m_Errors)) {
        const NamedItem component = ReadNamedItem(item, m_Errors);
        const auto [name, number] = SplitNumber(component.name);
        if (ContentObject* object = node.FindObject(name, number + repeats[component.name]++)) {
            CheckStructureFields(component.body);
            object->texts.push_back(&component.body);
        } else
            AddComponent(node, item, true);
    }
}

void GameObjectReader::ChangeChildren(ContentNode& node, const TextNode* list) {
    std::map<std::string, size_t> repeats;
    for (const TextNode& item : ReadList(list, m_Errors)) {
        const NamedItem child = ReadNamedItem(item, m_Errors);
        const auto [name, number] = SplitNumber(child.name);
        if (ContentNode* changed = node.FindChild(name, number + repeats[child.name]++)) {
            CheckKeys(child.body, {"layer", "tag", "active", "set", "components", "children"},
                      "A child that the prefab has already takes no", m_Errors);
            ChangeGameObject(*changed, child.body, item);
        } else if (name != child.name)
            m_Errors.Add(item, "'" + node.name + "' has no '" + child.name + "'.");
        else
            FillGameObject(node.AddChild(name), child.body, item);
    }
}

void GameObjectReader::SetFields(ContentNode& node, const TextNode* changes) {
    if (!changes) return;
    if (changes->kind != TextNode::Kind::Map)
        return m_Errors.Add(*changes, "Expected fields with their values, like 'Wheel:Rigidbody.m_Mass: 3'.");
    for (const TextNode& change : changes->children) SetField(node, change);
}

/// Lays a value over a field of an object in a prefab: `Wheel:Rigidbody.m_Mass: 3`.
void GameObjectReader::SetField(ContentNode& node, const TextNode& change) {
    const std::string& key = change.key;
    size_t colon = 0;
    while (colon < key.size() && key[colon] != ':') colon += key[colon] == '\\' ? 2 : 1;
    const bool hasPath = colon < key.size();
    const std::string target = hasPath ? key.substr(colon + 1) : key;
    std::vector<std::string> fields = SplitString(target, '.');
    if (fields.size() < 2) {
        m_Errors.Add(change, "Expected a component and its field, like 'Wheel:Transform.m_LocalPosition'.");
        return;
    }
    try {
        const ContentPath path = ParsePath((hasPath ? key.substr(0, colon) : "") + ":" + fields[0]);
        ContentObject& object = ChooseObject(FollowPath(node, path), path, "Object");
        TextNode text = change;
        for (size_t i = fields.size() - 1; i > 0; --i) {
            text.key = fields[i];
            TextNode map = TextNode::Map();
            map.file = change.file;
            map.line = change.line;
            map.Add(std::move(text));
            text = std::move(map);
        }
        if (object.GetClassName() == "GameObject")
            CheckKeys(text, {"layer", "tag", "active"}, "Of a game object can't be set", m_Errors);
        CheckStructureFields(text);
        object.texts.push_back(&m_OwnTexts.emplace_back(std::move(text)));
    } catch (const WrongPath& wrong) {
        m_Errors.Add(change, wrong.what());
    }
}

} // namespace Nuvak
