#include "Tools/ContentBuilder.h"

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Shaders/Shader.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/ContentTree.h"
#include "Tools/FieldText.h"
#include "Tools/Import/Importers.h"
#include "Tools/SerializedFileWriter.h"

#include <algorithm>
#include <deque>
#include <ranges>
#include <set>

namespace {

struct OutputFile {
    std::string name;
    int nextPathID = 1;
    std::vector<SerializedObject> objects = {};
    std::vector<std::string> externalPaths = {};
    std::map<int, std::string> assetStarts = {}; ///< by path ID

    bool IsBuiltin() const { return name == kBuiltinResourcesFile; }

    SerializedPointer MakePointer(const OutputFile& target, int pathID) {
        if (&target == this) return {.fileID = 0, .pathID = pathID};
        const std::string path(target.IsBuiltin() ? kBuiltinResourcesPath : target.name);
        auto external = std::ranges::find(externalPaths, path);
        if (external == externalPaths.end()) external = externalPaths.insert(external, path);
        return {.fileID = static_cast<int>(external - externalPaths.begin()) + 1, .pathID = pathID};
    }

    DataFile Write() const {
        std::string remark; // tells `data show` which objects belong to which asset
        for (const auto& [pathID, path] : assetStarts) remark += std::to_string(pathID) + " " + path + "\n";
        return {name, WriteSerializedFile(objects, externalPaths, remark)};
    }
};

struct PlacedAsset : ContentAsset {
    OutputFile* file;
};

/// An item of a list such as `Rigidbody: {m_Mass: 30}`, or the name alone.
struct NamedItem {
    std::string name;
    const TextNode& body;
    const TextNode& place;
};

class ContentBuilder {
public:
    ContentBuilder(const ContentFiles& content, ContentErrors& errors) : m_Content(content), m_Errors(errors) {}

    std::vector<DataFile> Build(std::span<const ContentName> lookedUp) {
        ReadProjectTags();
        if (!m_Errors.IsEmpty()) return {}; // without the names, right texts would seem wrong
        const std::vector<TextNode> levels = ListLevels();
        if (levels.empty()) return {};
        OutputFile& mainData = AddFile("mainData");
        mainData.nextPathID = kFirstLevelManagerSlot + 1;
        WriteBuiltinResources();
        for (size_t i = 0; i < levels.size(); ++i) {
            OutputFile& file = i == 0 ? mainData : AddFile("level" + std::to_string(i - 1));
            m_AssetFile = &AddFile("sharedassets" + std::to_string(i) + ".assets");
            AddPreloadData(*m_AssetFile);
            PlaceAsset(levels[i].scalar, file);
            WritePlacedAssets();
        }
        m_AssetFile = &AddFile("resources.assets");
        WriteGlobalManagers(mainData);
        WritePlacedAssets();

        std::vector<DataFile> files;
        for (const OutputFile& file : m_Files) files.push_back(file.Write());
        if (m_Errors.IsEmpty()) CheckLookedUpNames(lookedUp); // before the names of unused assets are known
        CheckUnusedAssets();
        return files;
    }

private:
    OutputFile& AddFile(std::string name) { return m_Files.emplace_back(std::move(name)); }

    void CheckNames(const TextNode& text, const std::vector<std::string>& possible, std::string_view complaint) {
        if (text.kind == TextNode::Kind::Scalar || text.kind == TextNode::Kind::List)
            return m_Errors.Add(text, "Expected '" + possible.front() + ": ...'.");
        for (const TextNode& entry : text.children)
            if (std::ranges::find(possible, entry.key) == possible.end())
                m_Errors.Add(entry,
                             std::string(complaint) + " '" + entry.key + "'." + SuggestName(entry.key, possible));
    }

    std::vector<std::string> ListAssets(std::string_view folder) const {
        std::vector<std::string> paths;
        for (const auto& [path, source] : m_Content.assets)
            if (path.starts_with(folder)) paths.push_back(path);
        return paths;
    }

    // Managers

    void ReadProjectTags() {
        const ClassLayout& layout = *m_Layouts.Find("TagManager");
        std::vector<const TextNode*> texts;
        if (const TextNode* text = m_Content.managers.Find(layout.name)) texts.push_back(text);
        const std::vector<std::byte> bytes =
            BuildObjectBytes(layout.fields, layout.defaults, texts, PointerReader(), m_Errors);
        if (!m_Errors.IsEmpty() || texts.empty()) return;
        SetLogCallback([&](std::string_view message, std::string_view, LogType) { m_Errors.Add(*texts[0], message); });
        ReadTagsAndLayers(bytes); // reports names that stand twice
        SetLogCallback(nullptr);
    }

    std::vector<TextNode> ListLevels() {
        std::vector<TextNode> levels;
        const TextNode* settings = m_Content.managers.Find("BuildSettings");
        if (const TextNode* list = settings ? settings->Find("levels") : nullptr) levels = list->children;
        std::erase_if(levels, [&](const TextNode& level) {
            if (level.scalar.starts_with("Levels/") && m_Content.assets.contains(level.scalar)) return false;
            m_Errors.Add(level, "There is no level '" + level.scalar + "'." +
                                    SuggestName(level.scalar, ListAssets("Levels/")));
            return true;
        });
        for (auto level = levels.begin(); level != levels.end(); ++level)
            if (std::ranges::find(levels.begin(), level, level->scalar, &TextNode::scalar) != level)
                m_Errors.Add(*level, "'" + level->scalar + "' stands here twice.");
        if (levels.empty() && m_Errors.IsEmpty())
            m_Errors.Add("Project.yaml", 0, "No levels. Expected 'BuildSettings: {levels: [Levels/...]}'.");
        return levels;
    }

    /// The managers of all global slots whose classes there are, each under the path ID that its slot asks for.
    void WriteGlobalManagers(OutputFile& file) {
        ContentNode node;
        AddManagers(node, m_Content.managers, 0, kFirstLevelManagerSlot, {});
        const TextNode shaders = ListShaders();
        for (ContentObject& manager : node.objects) {
            manager.pathID = FindManagerSlot(manager.layout->classID) + 1;
            if (manager.GetClassName() == "ScriptMapper") manager.texts.insert(manager.texts.begin(), &shaders);
        }
        WriteNode(node, file);
    }

    /// The ScriptMapper's fields: every shader is found by the name in its text.
    TextNode ListShaders() const {
        TextNode fields = TextNode::Map();
        TextNode& list = fields.Add("m_Shaders", TextNode::Map()).Add("m_ObjectToName", TextNode::List());
        for (const auto& [path, source] : m_Content.assets) {
            std::string script = GetAssetField(source.text, "Shader", "m_Script");
            if (ToLowerCopy(GetExtension(source.importedFile)) == "shader")
                ReadWholeFileToString(script, source.importedFile);
            if (script.empty()) continue;

            Lumora::ParserShader shader;
            Lumora::ShaderErrors errors;
            ParseShaderText(script, shader, errors);
            TextNode& pair = list.Add(TextNode::List());
            pair.Add(TextNode::Scalar(PrintAssetPath(path))).file = std::make_shared<std::string>(path);
            pair.Add(TextNode::Scalar(shader.name));
        }
        return fields;
    }

    void AddManagers(ContentNode& node, const TextNode& text, int firstSlot, int endSlot,
                     std::vector<std::string> otherNames) {
        std::vector<std::string> names = std::move(otherNames);
        for (int slot = firstSlot; slot < endSlot; ++slot)
            if (const ClassLayout* layout = m_Layouts.Find(kManagerSlots[static_cast<size_t>(slot)])) {
                names.push_back(layout->name);
                AddObject(node, *layout, text.Find(layout->name));
            }
        CheckNames(text, names, "There is no manager");
    }

    /// Every file of shared assets begins with the list of those to read first.
    void AddPreloadData(OutputFile& file) {
        if (const ClassLayout* layout = m_Layouts.Find("PreloadData"))
            file.objects.push_back({file.nextPathID, layout->classID, layout->defaults});
        ++file.nextPathID;
    }

    // Assets

    void WriteBuiltinResources() {
        const std::vector<std::string> paths = ListAssets("Builtin/");
        if (paths.empty()) return;
        m_AssetFile = &AddFile(std::string(kBuiltinResourcesFile));
        for (const std::string& path : paths) PlaceAsset(path, *m_AssetFile);
        WritePlacedAssets();
    }

    /// What nothing uses goes into no file, but its mistakes are found when they are made.
    void CheckUnusedAssets() {
        m_AssetFile = &AddFile("");
        for (const bool prefabs : {false, true}) // these last: one that stands in a level may point into that
            for (const auto& [path, source] : m_Content.assets)
                if (path.starts_with("Prefabs/") == prefabs && !m_AssetsByPath.contains(path) &&
                    !m_UsedPrefabs.contains(path))
                    PlaceAsset(path, *m_AssetFile);
        WritePlacedAssets();
    }

    /// Each object is the built-in resource of its class that is called like the asset, but for folder and extension.
    void AssignBuiltinPathIDs(PlacedAsset& asset, const ContentSource& source) {
        for (ContentObject& object : asset.root.objects) {
            std::vector<std::string> names;
            for (const BuiltinResource& resource : ListBuiltinResources()) {
                if (!object.layout->IsA(resource.className)) continue;
                names.push_back(StripExtension(GetFileNamePart(resource.name)));
                if (names.back() == asset.root.name) object.pathID = resource.pathID;
            }
            const std::string resource = "built-in " + object.GetClassName() + " '" + asset.root.name + "'";
            if (object.pathID == 0)
                m_Errors.Add(source.GetFile(), 0,
                             "There is no " + resource + "." + SuggestName(asset.root.name, names));
            else if (!asset.file->assetStarts.emplace(object.pathID, asset.path).second)
                m_Errors.Add(source.GetFile(), 0, "The " + resource + " stands twice.");
        }
    }

    /// Puts an asset into a file, where it is written later, when all that it points to has a place.
    PlacedAsset& PlaceAsset(const std::string& path, OutputFile& file) {
        PlacedAsset& asset = m_Assets.emplace_back();
        m_AssetsByPath[path] = &asset;
        asset.path = path;
        asset.file = &file;
        if (!file.IsBuiltin()) file.assetStarts[file.nextPathID] = path;

        const ContentSource& source = m_Content.assets.at(path);
        if (path.starts_with("Levels/")) {
            AddManagers(asset.root, source.text, kFirstLevelManagerSlot, static_cast<int>(kManagerSlots.size()),
                        {"objects"});
            AddChildren(asset.root, source.text.Find("objects"));
            AssignPathIDs(asset.root, file);
        } else if (path.starts_with("Prefabs/")) {
            const NamedItem prefab = ReadPrefab(path);
            asset.root.name = prefab.name;
            FillGameObject(asset.root, prefab.body, source.text);
            AssignPathIDs(asset.root, file);
        } else
            FillPlainAsset(asset, source);
        return asset;
    }

    /// An asset that is no game object: the objects of an importer, and those that the text adds or changes.
    void FillPlainAsset(PlacedAsset& asset, const ContentSource& source) {
        asset.root.name = GetFileNamePart(asset.path);
        ImportedAsset importedAsset;
        const std::vector<Object*>& imported = importedAsset.objects;
        if (!source.importedFile.empty()) importedAsset = ImportFile(source.importedFile, source.text, m_Errors);
        for (const Object* object : imported) AddObject(asset.root, *m_Layouts.Find(object->GetClassName()), nullptr);

        const TextNode& importerText =
            m_OwnTexts.emplace_back(ParseText(importedAsset.text, source.importedFile, m_Errors));
        for (const TextNode* text : {&importerText, &source.text}) {
            std::map<std::string, size_t> counts; // the second text of a class is for its second object
            for (const NamedItem& item : ReadNamedItems(*text)) AddAssetText(asset.root, item, counts[item.name]++);
        }
        // Assets are called like their files, unless a text says otherwise.
        TextNode& name = m_OwnTexts.emplace_back(TextNode::Map());
        name.Add("m_Name", TextNode::Scalar(asset.root.name));
        for (ContentObject& object : asset.root.objects)
            if (object.layout->HasName()) object.texts.insert(object.texts.begin(), &name);
        if (asset.file->IsBuiltin())
            AssignBuiltinPathIDs(asset, source);
        else
            AssignPathIDs(asset.root, *asset.file);

        for (size_t i = 0; i < imported.size(); ++i) {
            m_ImportedPathIDs[imported[i]->GetInstanceID()] = asset.root.objects[i].pathID;
            asset.root.objects[i].bytes = m_ImportedBytes.emplace_back(WriteObjectToBuffer(*imported[i]));
        }
        for (Object* object : imported) Object::DeleteObject(object);
    }

    void AddAssetText(ContentNode& node, const NamedItem& item, size_t countBefore) {
        for (ContentObject& object : node.objects)
            if (object.GetClassName() == item.name && countBefore-- == 0) {
                object.texts.push_back(&item.body);
                return;
            }
        const ClassLayout* layout = m_Layouts.Find(item.name);
        if (layout && (layout->IsA("NamedObject") || layout->IsA("MonoBehaviour"))) {
            AddObject(node, *layout, &item.body);
            return;
        }
        std::vector<std::string> classes = ListClassNames("NamedObject");
        std::ranges::copy(ListClassNames("MonoBehaviour"), std::back_inserter(classes));
        m_Errors.Add(item.place, "There is no class of assets '" + item.name + "'." + SuggestName(item.name, classes));
    }

    /// The asset at the start of a path, and how many steps lead to it.
    std::pair<PlacedAsset*, size_t> FindAsset(const ContentPath& path) {
        std::string assetPath, found;
        size_t foundSteps = 0;
        for (size_t i = 0; i < path.steps.size(); ++i) {
            assetPath = JoinPath(assetPath, path.steps[i].name);
            if (!m_Content.assets.contains(assetPath)) continue;
            found = assetPath;
            foundSteps = i + 1;
        }
        if (found.empty())
            throw WrongPath("There is no asset '" + assetPath + "'." +
                            SuggestName(assetPath, ListAssets(path.steps[0].name + "/")));
        if (found.starts_with("Levels/")) throw WrongPath("Only a level's own objects can point into it.");
        const auto placed = m_AssetsByPath.find(found);
        if (placed != m_AssetsByPath.end()) return {placed->second, foundSteps};
        if (m_AssetFile->IsBuiltin()) throw WrongPath("Built-in resources can only point to each other.");
        return {&PlaceAsset(found, *m_AssetFile), foundSteps};
    }

    // Game objects

    NamedItem ReadNamedItem(const TextNode& item) {
        static const TextNode kNoBody;
        if (item.kind == TextNode::Kind::Scalar) return {item.scalar, kNoBody, item};
        if (item.kind == TextNode::Kind::Map && item.children.size() == 1)
            return {item.children[0].key, item.children[0], item};
        m_Errors.Add(item, "Expected one name, with what belongs to it indented below: 'Name: ...'.");
        return {"", kNoBody, item};
    }

    /// The items of a list, or the entries of a map.
    std::vector<NamedItem> ReadNamedItems(const TextNode& text) {
        std::vector<NamedItem> items;
        if (text.kind == TextNode::Kind::Map)
            for (const TextNode& entry : text.children) items.push_back({entry.key, entry, entry});
        else if (text.kind != TextNode::Kind::Null)
            for (const TextNode& item : ReadList(&text)) items.push_back(ReadNamedItem(item));
        return items;
    }

    const std::vector<TextNode>& ReadList(const TextNode* list) {
        static const std::vector<TextNode> kNone;
        if (!list) return kNone;
        if (list->kind == TextNode::Kind::List) return list->children;
        m_Errors.Add(*list, "Expected a list: lines that begin with '- '.");
        return kNone;
    }

    ContentObject& AddObject(ContentNode& node, const ClassLayout& layout, const TextNode* text) {
        ContentObject& object = node.objects.emplace_back(&layout, 0, layout.defaults);
        if (text) object.texts.push_back(text);
        return object;
    }

    void AddChildren(ContentNode& node, const TextNode* list) {
        for (const TextNode& item : ReadList(list)) {
            const NamedItem child = ReadNamedItem(item);
            FillGameObject(node.AddChild(child.name), child.body, item);
        }
    }

    void FillGameObject(ContentNode& node, const TextNode& body, const TextNode& place) {
        CheckNames(body, {"layer", "tag", "active", "prefab", "set", "components", "children"}, "A game object has no");
        if (const TextNode* prefab = body.Find("prefab"))
            FillFromPrefab(node, *prefab);
        else
            AddObject(node, *m_Layouts.Find("GameObject"), nullptr);
        node.objects[0].texts.push_back(&body);

        for (const TextNode& item : ReadList(body.Find("components"))) AddComponent(node, item, body.Find("prefab"));
        if (!FindTransform(node)) {
            const ClassLayout& layout = *m_Layouts.Find("Transform");
            node.objects.insert(node.objects.begin() + 1, {&layout, 0, layout.defaults});
        }
        const TextNode* components = body.Find("components");
        CheckComponents(node, components ? *components : place);

        AddChildren(node, body.Find("children"));
        const TextNode* changes = body.Find("set");
        if (changes && changes->kind != TextNode::Kind::Map)
            m_Errors.Add(*changes, "Expected fields with their values, like 'Wheel:Rigidbody.m_Mass: 3'.");
        else if (changes)
            for (const TextNode& change : changes->children) SetField(node, change);
    }

    static const ContentObject* FindTransform(const ContentNode& node) {
        const auto transform = std::ranges::find(node.objects, "Transform", &ContentObject::GetClassName);
        return transform == node.objects.end() ? nullptr : &*transform;
    }

    void AddComponent(ContentNode& node, const TextNode& item, bool isFromPrefab) {
        const NamedItem component = ReadNamedItem(item);
        const ClassLayout* layout = m_Layouts.Find(component.name);
        if (!layout || !layout->IsA("Component")) {
            m_Errors.Add(item, "There is no class of components '" + component.name + "'." +
                                   SuggestName(component.name, ListClassNames("Component")));
            return;
        }
        if (component.name == "Transform" && isFromPrefab)
            return m_Errors.Add(
                item, "The prefab has its Transform. Change it with 'set: {Transform.m_LocalPosition: ...}'.");
        CheckStructureFields(component.body);
        AddObject(node, *layout, &component.body);
    }

    void CheckStructureFields(const TextNode& text) {
        for (const std::string_view field : kStructureFields)
            if (const TextNode* entry = text.Find(field))
                m_Errors.Add(*entry, "'" + entry->key + "' follows from where the object stands.");
    }

    void CheckComponents(const ContentNode& node, const TextNode& place) {
        const auto count = [&](std::string_view kind) {
            return std::ranges::count_if(node.objects, [&](const auto& object) { return object.layout->IsA(kind); });
        };
        for (const ContentObject& object : node.objects | std::views::drop(1)) {
            const std::string& name = object.GetClassName();
            if (count(name) > 1 && !ComponentAllowsMultiple(object.layout->classID))
                m_Errors.Add(place, "'" + node.name + "' has more than one " + name + ".");
            for (const std::string& required : object.layout->required)
                if (count(required) == 0)
                    m_Errors.Add(place,
                                 "'" + node.name + "' has a " + name + ", which needs a " + required + " beside it.");
        }
    }

    // Prefabs

    NamedItem ReadPrefab(const std::string& path) { return ReadNamedItem(m_Content.assets.at(path).text); }

    void FillFromPrefab(ContentNode& node, const TextNode& prefab) {
        const std::string& path = prefab.scalar;
        const bool exists = path.starts_with("Prefabs/") && m_Content.assets.contains(path);
        if (!exists)
            m_Errors.Add(prefab, "There is no prefab '" + path + "'." + SuggestName(path, ListAssets("Prefabs/")));
        const bool isWithinItself = std::ranges::find(m_OpenPrefabs, path) != m_OpenPrefabs.end();
        if (isWithinItself) m_Errors.Add(prefab, "The prefab '" + path + "' stands within itself.");
        if (!exists || isWithinItself) {
            AddObject(node, *m_Layouts.Find("GameObject"), nullptr);
            return;
        }
        m_UsedPrefabs.insert(path);
        m_OpenPrefabs.push_back(path);
        FillGameObject(node, ReadPrefab(path).body, prefab);
        m_OpenPrefabs.pop_back();
    }

    /// Lays a value over a field of an object in a prefab: `Wheel:Rigidbody.m_Mass: 3`.
    void SetField(ContentNode& node, const TextNode& change) {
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
                CheckNames(text, {"layer", "tag", "active"}, "Of a game object can't be set");
            CheckStructureFields(text);
            object.texts.push_back(&m_OwnTexts.emplace_back(std::move(text)));
        } catch (const WrongPath& wrong) {
            m_Errors.Add(change, wrong.what());
        }
    }

    // Names that scripts look up

    void CheckLookedUpNames(std::span<const ContentName> lookedUp) {
        constexpr const char* kKinds[] = {"game object", "tag", "level", "resource"};
        for (const ContentName& name : lookedUp) {
            const std::vector<std::string> names = ListNames(name.kind);
            const bool ignoresCase = name.kind == ContentName::kScene || name.kind == ContentName::kResource;
            const std::string text(name.text);
            if (std::ranges::count(names, ignoresCase ? ToLowerCopy(text) : text) == 0)
                m_Errors.Add(name.place.file_name(), static_cast<int>(name.place.line()),
                             "The content has no " + std::string(kKinds[name.kind]) + " '" + text + "'." +
                                 SuggestName(text, names));
        }
    }

    /// What scripts can find. Levels and resources are in lower case.
    std::vector<std::string> ListNames(ContentName::Kind kind) {
        const auto listEntries = [&](std::string_view manager, std::string_view field) {
            const TextNode* fields = m_Content.managers.Find(manager);
            return fields && fields->Find(field) ? fields->Find(field)->children : std::vector<TextNode>();
        };
        std::set<std::string> names;
        switch (kind) {
        case ContentName::kObject: names = m_ObjectNames; break;
        case ContentName::kTag:
            names = m_UsedTags;
            for (const TextNode& tag : listEntries("TagManager", "tags")) names.insert(tag.scalar);
            break;
        case ContentName::kScene:
            for (const TextNode& level : ListLevels()) names.insert(ToLowerCopy(GetFileNamePart(level.scalar)));
            break;
        case ContentName::kResource:
            for (const TextNode& pair : listEntries("ResourceManager", "m_Container"))
                names.insert(ToLowerCopy(pair.children.empty() ? pair.key : pair.children[0].scalar));
        }
        return {names.begin(), names.end()};
    }

    // Writing

    static void AssignPathIDs(ContentNode& node, OutputFile& file) {
        for (ContentObject& object : node.objects) object.pathID = file.nextPathID++;
        for (const auto& child : node.children) AssignPathIDs(*child, file);
    }

    void WritePlacedAssets() {
        for (; m_WrittenAssets < m_Assets.size(); ++m_WrittenAssets) {
            PlacedAsset& asset = m_Assets[m_WrittenAssets];
            WriteNode(asset.root, *asset.file);
        }
    }

    void WriteNode(ContentNode& node, OutputFile& file) {
        std::deque<TextNode> structure;
        if (node.IsGameObject()) AddStructure(node, structure);

        const PointerReader readPointer = [&](const TextNode& text, std::string_view kind) {
            return ReadPointer(text, kind, node, file);
        };
        for (const ContentObject& object : node.objects) {
            if (object.layout->IsA("MonoBehaviour")) CheckScriptClassStays(object);
            file.objects.push_back(
                {object.pathID, object.layout->classID,
                 BuildObjectBytes(object.layout->fields, object.bytes, object.texts, readPointer, m_Errors)});
        }
        for (const auto& child : node.children) WriteNode(*child, file);
    }

    /// Another class would be given the fields of this one.
    void CheckScriptClassStays(const ContentObject& script) {
        for (const TextNode* text : script.texts)
            if (const TextNode* entry = text->Find("m_Script"))
                m_Errors.Add(*entry, "'m_Script' follows from the name in front of the fields.");
    }

    SerializedPointer ReadPointer(const TextNode& text, std::string_view kind, ContentNode& node, OutputFile& file) {
        if (!text.file) { // the structure has path IDs, imported objects have the instance IDs of each other
            const int id = ParseInt(text.scalar);
            return {.fileID = 0, .pathID = id < 0 ? m_ImportedPathIDs[id] : id};
        }
        try {
            const ContentPath path = ParsePath(text.scalar);
            if (!path.LeadsToAsset())
                return {.fileID = 0, .pathID = ChooseObject(FollowPath(node, path), path, kind).pathID};
            const auto [asset, steps] = FindAsset(path);
            if (asset->root.objects.empty()) return {}; // reported already
            const ContentObject& target = ChooseObject(FollowPath(asset->root, path, steps), path, kind);
            return file.MakePointer(*asset->file, target.pathID);
        } catch (const WrongPath& wrong) {
            m_Errors.Add(text, wrong.what());
            return {};
        }
    }

    /// Ties a game object, its components and its place in the hierarchy together.
    void AddStructure(ContentNode& node, std::deque<TextNode>& structure) {
        const auto printID = [](const ContentObject& target) {
            return TextNode::Scalar(std::to_string(target.pathID));
        };
        ContentObject& gameObject = node.objects[0];
        TextNode fields = TextNode::Map();
        fields.Add("m_Name", TextNode::Scalar(node.name));
        m_ObjectNames.insert(node.name);
        fields.Add("m_IsActive", TextNode::Scalar("true"));
        TextNode& components = fields.Add("m_Component", TextNode::List());
        for (ContentObject& component : node.objects | std::views::drop(1)) {
            TextNode& entry = components.Add(TextNode::List());
            entry.Add(TextNode::Scalar(std::to_string(component.layout->classID)));
            entry.Add(printID(component));

            TextNode& links = structure.emplace_back(TextNode::Map());
            links.Add("m_GameObject", printID(gameObject));
            if (component.GetClassName() == "Transform") {
                if (node.father && node.father->IsGameObject())
                    links.Add("m_Father", printID(*FindTransform(*node.father)));
                TextNode& children = links.Add("m_Children", TextNode::List());
                for (const auto& child : node.children) children.Add(printID(*FindTransform(*child)));
            }
            component.texts.push_back(&links);
        }
        std::vector<const TextNode*> texts = {&structure.emplace_back(std::move(fields))};
        for (const TextNode* text : gameObject.texts)
            texts.push_back(&structure.emplace_back(MakeGameObjectFields(*text)));
        gameObject.texts = std::move(texts);
    }

    /// The stored fields that a game object's own keys mean.
    TextNode MakeGameObjectFields(const TextNode& text) {
        TextNode fields = TextNode::Map();
        if (const TextNode* layer = text.Find("layer"))
            fields.Add("m_Layer", TextNode::Scalar(std::to_string(ReadLayer(*layer))));
        if (const TextNode* tag = text.Find("tag"))
            fields.Add("m_Tag", TextNode::Scalar(std::to_string(ReadTag(*tag))));
        if (const TextNode* isActive = text.Find("active")) fields.Add("m_IsActive", *isActive);
        return fields;
    }

    // Layers and tags go by name, those without one by number.

    int ReadLayer(const TextNode& text) {
        std::vector<std::string> names;
        for (int layer = 0; layer < 32; ++layer) {
            const std::string name(TagManager::GetLayerName(layer));
            if (text.scalar == (name.empty() ? std::to_string(layer) : name)) return layer;
            if (!name.empty()) names.push_back(name);
        }
        m_Errors.Add(text, "There is no layer '" + text.scalar + "'." + SuggestName(text.scalar, names));
        return 0;
    }

    int ReadTag(const TextNode& text) {
        m_UsedTags.insert(text.scalar);
        const int tag = TagManager::FindTagByName(text.scalar);
        if (tag != -1 && !text.scalar.empty()) return tag;
        const int number = ParseInt(text.scalar);
        if (std::to_string(number) == text.scalar && number >= 0 && number <= UINT16_MAX) return number;
        m_Errors.Add(text,
                     "There is no tag '" + text.scalar + "'." + SuggestName(text.scalar, TagManager::ListTagNames()));
        return 0;
    }

    const ContentFiles& m_Content;
    ContentErrors& m_Errors;
    ClassLayouts m_Layouts;
    std::deque<OutputFile> m_Files;
    OutputFile* m_AssetFile = nullptr; // where assets go that have no place yet
    std::deque<PlacedAsset> m_Assets;
    size_t m_WrittenAssets = 0;
    std::map<std::string, PlacedAsset*> m_AssetsByPath;
    std::set<std::string> m_UsedPrefabs; // that stand in a level or in another prefab
    std::vector<std::string> m_OpenPrefabs;
    std::set<std::string> m_ObjectNames, m_UsedTags;
    std::deque<TextNode> m_OwnTexts;
    std::deque<std::vector<std::byte>> m_ImportedBytes;
    std::map<int, int> m_ImportedPathIDs; // by instance ID
};

} // namespace

std::vector<DataFile> BuildContent(const ContentFiles& content, ContentErrors& errors,
                                   std::span<const ContentName> lookedUp) {
    std::vector<DataFile> files = ContentBuilder(content, errors).Build(lookedUp);
    return errors.IsEmpty() ? std::move(files) : std::vector<DataFile>();
}
