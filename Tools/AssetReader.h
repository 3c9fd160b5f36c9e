// Makes a tree of objects from each text of Content: the global managers, a level, a prefab or a plain asset. The
// objects have their classes and texts then, and no place in a file yet.
#pragma once

#include "Tools/GameObjectReader.h"
#include "Tools/Import/ImportCache.h"

namespace Nuvak {

/// The trees point to texts and bytes that the reader keeps.
class AssetReader {
public:
    AssetReader(const ContentFiles& content, const ImportCache& cache, ContentErrors& errors)
        : m_Content(content), m_Cache(cache), m_Errors(errors) {}

    /// Gives the process the project's tags and layers. Comes first: all other texts name them.
    void ReadProjectTags();
    /// The paths of the levels, in their order.
    std::vector<std::string> ListLevels();
    /// The managers of all global slots whose classes there are.
    void FillGlobalManagers(ContentNode& node);
    void FillAsset(ContentNode& root, const std::string& path);
    /// An asset that is no game object: the objects of an importer, and those that the text adds or changes. A picture
    /// or font can be drawn larger than it says; there are no objects when it gets too large.
    void FillPlainAsset(ContentNode& root, const std::string& path, int scale = 1);

    ClassLayouts& GetLayouts() { return m_Layouts; }
    /// Whether a prefab stood in something that was read.
    bool IsUsed(const std::string& prefab) const { return m_GameObjects.IsUsed(prefab); }

private:
    void AddManagers(ContentNode& node, const TextNode& text, int firstSlot, int endSlot,
                     std::vector<std::string> otherNames);
    TextNode ListShaders() const;
    void AddAssetText(ContentNode& node, const NamedItem& item, size_t number);

    const ContentFiles& m_Content;
    const ImportCache& m_Cache;
    ContentErrors& m_Errors;
    ClassLayouts m_Layouts;
    GameObjectReader m_GameObjects{m_Content, m_Layouts, m_Errors};
    std::deque<TextNode> m_OwnTexts;
    std::deque<StoredImport> m_Imports;
};

} // namespace Nuvak
