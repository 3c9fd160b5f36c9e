// Makes trees of game objects from the texts of levels and prefabs:
//
//   - Bike:
//       layer: Vehicles                    also `tag` and `active`
//       components: [Rigidbody: {m_Mass: 30}]
//       children: [Wheel]
//   - Second bike:
//       prefab: Prefabs/Bike               starts as that; `components` and `children` are added to it
//       set: {Wheel:Rigidbody.m_Mass: 3}   single fields, anywhere below
//   - Heavy bike:
//       like: Prefabs/Bike                 the same, but a component or child that the prefab has is changed,
//       components: [Rigidbody: {m_Mass: 50}]      at any depth. `Name#2` means the second of a name.
#pragma once

#include "Tools/ContentFiles.h"
#include "Tools/ContentTree.h"
#include "Tools/TextForms.h"

#include <deque>
#include <set>

namespace Nuvak {

/// The trees point to texts that the reader keeps.
class GameObjectReader {
public:
    GameObjectReader(const ContentFiles& content, ClassLayouts& layouts, ContentErrors& errors)
        : m_Content(content), m_Layouts(layouts), m_Errors(errors) {}

    /// Adds the game objects of a list, which may be null.
    void AddChildren(ContentNode& node, const TextNode* list);
    void FillPrefab(ContentNode& root, const std::string& path);

    /// Whether a prefab stood in something that was read.
    bool IsUsed(const std::string& prefab) const { return m_UsedPrefabs.contains(prefab); }

private:
    void FillGameObject(ContentNode& node, const TextNode& body, const TextNode& place);
    void FillFromPrefab(ContentNode& node, const TextNode& prefab);
    void ChangeGameObject(ContentNode& node, const TextNode& body, const TextNode& place);
    void ChangeComponents(ContentNode& node, const TextNode* list);
    void ChangeChildren(ContentNode& node, const TextNode* list);
    void AddComponent(ContentNode& node, const TextNode& item, bool isFromPrefab);
    void SetFields(ContentNode& node, const TextNode* changes);
    void SetField(ContentNode& node, const TextNode& change);
    void CheckStructureFields(const TextNode& text);
    void CheckComponents(const ContentNode& node, const TextNode& place);

    const ContentFiles& m_Content;
    ClassLayouts& m_Layouts;
    ContentErrors& m_Errors;
    std::set<std::string> m_UsedPrefabs;
    std::vector<std::string> m_OpenPrefabs;
    std::deque<TextNode> m_OwnTexts;
};

} // namespace Nuvak
