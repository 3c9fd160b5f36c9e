#include "Tools/ContentBuilder.h"

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Loading/PreloadLevelOperation.h"
#include "Runtime/Loading/SerializedFile.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Runtime/Utilities/Text.h"
#include "Runtime/Web/Packer.h"
#include "Tools/AssetReader.h"
#include "Tools/FieldText.h"
#include "Tools/GameObjectFields.h"
#include "Tools/Import/Importers.h"
#include "Tools/LookedUpNames.h"
#include "Tools/OutputFile.h"
#include "Tools/StreamedData.h"

namespace Nuvak {

namespace {

struct PlacedAsset : ContentAsset {
    OutputFile* file;
    bool isForGUI = false;    ///< a script, a skin or a GUITexture names it: if it is a picture, the GUI may show it
    bool needsPixels = false; ///< a terrain blends it, or it is the window's icon
};

/// Decides which file each asset goes to. An asset is read and placed when the first pointer to it is written.
class ContentBuilder {
public:
    ContentBuilder(const ContentFiles& content, const ImportCache& cache, ContentErrors& errors)
        : m_Content(content), m_Cache(cache), m_Errors(errors), m_Reader(content, cache, errors) {}

    std::vector<DataFile> Build(std::span<const ContentName> lookedUp) {
        m_Reader.ReadProjectTags();
        if (!m_Errors.IsEmpty()) return {}; // without the names, right texts would seem wrong
        const std::vector<std::string> levels = m_Reader.ListLevels();
        if (levels.empty()) return {};
        OutputFile& mainData = AddFile("mainData");
        mainData.nextPathID = kFirstLevelManagerSlot + 1;
        WriteBuiltinResources();
        for (size_t i = 0; i < levels.size(); ++i) {
            OutputFile& file = i == 0 ? mainData : AddFile("level" + std::to_string(i - 1));
            WriteLevel(levels[i], file, "sharedassets" + std::to_string(i) + ".assets");
        }
        m_AssetFile = &AddFile("resources.assets");
        WriteGlobalManagers(mainData);
        WritePlacedAssets();
        std::vector<DataFile> files = WriteFiles();
        if (m_Errors.IsEmpty()) m_Names.Check(lookedUp, m_Errors); // before the names of unused assets are known
        CheckUnusedAssets();
        return files;
    }

    /// One that is downloaded, with its assets.
    std::vector<DataFile> BuildLevel(const std::string& level) {
        m_Reader.ReadProjectTags();
        if (!level.starts_with("Levels/") || !m_Content.assets.contains(level))
            m_Errors.Add(level, 0, "There is no such level." + SuggestName(level, m_Content.ListAssets("Levels/")));
        if (!m_Errors.IsEmpty()) return {};
        WriteBuiltinResources();
        const LevelPaths paths(GetFileNamePart(level));
        WriteLevel(level, AddFile(paths.level), paths.sharedAssets);
        std::vector<DataFile> files = WriteFiles();
        std::erase_if(files, [](const DataFile& file) { return file.name.starts_with(kBuiltinResourcesFile); });
        return files;
    }

private:
    OutputFile& AddFile(std::string name) { return m_Files.emplace_back(std::move(name)); }

    void WriteLevel(const std::string& path, OutputFile& file, const std::string& assetFile) {
        m_AssetFile = &AddFile(assetFile);
        AddPreloadData(*m_AssetFile);
        std::map<std::string, std::string> viewOwners;
        CheckViewIDs(PlaceAsset(path, file).root, viewOwners);
        WritePlacedAssets();
    }

    std::vector<DataFile> WriteFiles() {
        if (m_Errors.IsEmpty()) KeepNeededPixels();
        if (DoesGUIGrow())
            for (int scale = 2; scale <= ScreenManager::kLargestScale; ++scale) WriteLargeForms(scale);

        std::vector<DataFile> files;
        for (OutputFile& file : m_Files) {
            files.push_back({file.name, file.Write()});
            if (!file.streamedData.empty())
                files.push_back({SerializedFile::GetStreamedDataPath(file.name), std::move(file.streamedData)});
        }
        return files;
    }

    /// Each under the path ID that its slot asks for.
    void WriteGlobalManagers(OutputFile& file) {
        ContentNode node;
        m_Reader.FillGlobalManagers(node);
        for (ContentObject& manager : node.objects) manager.pathID = FindManagerSlot(manager.layout->classID) + 1;
        WriteNode(node, file);
    }

    /// Every file of shared assets begins with the list of those to read first.
    void AddPreloadData(OutputFile& file) {
        if (const ClassLayout* layout = m_Reader.GetLayouts().Find("PreloadData"))
            file.objects.push_back({file.nextPathID, layout->classID, layout->defaults});
        ++file.nextPathID;
    }

    void WriteBuiltinResources() {
        const std::vector<std::string> paths = m_Content.ListAssets("Builtin/");
        if (paths.empty()) return;
        m_AssetFile = &AddFile(std::string(kBuiltinResourcesFile));
        for (const std::string& path : paths) PlaceAsset(path, *m_AssetFile);
        WritePlacedAssets();
    }

    /// Other textures leave memory once the device has them.
    void KeepNeededPixels() {
        for (const PlacedAsset& asset : m_Assets) {
            if (!asset.needsPixels) continue;
            for (const ContentObject& texture : asset.root.objects) {
                if (!texture.layout->IsA("Texture2D")) continue;
                std::vector<std::byte>& bytes =
                    std::ranges::find(asset.file->objects, texture.pathID, &SerializedObject::pathID)->bytes;
                bytes[FindFieldOffset(texture.layout->fields, bytes, "m_IsReadable")] = std::byte{true};
            }
        }
    }

    /// As ScreenManager::SetLeastSize says.
    bool DoesGUIGrow() const {
        const TextNode* const settings = m_Content.managers.Find("PlayerSettings");
        return settings && settings->Find("minimumScreenWidth") && settings->Find("minimumScreenHeight");
    }

    /// Fonts, and pictures that the GUI may show.
    bool IsForGUI(PlacedAsset& asset) const {
        const std::string& source = m_Content.assets.at(asset.path).importedFile;
        const Importer* const importer = source.empty() ? nullptr : FindImporter(source);
        return importer && importer->isScalable && (asset.isForGUI || asset.root.FindObject("Font"));
    }

    /// What the GUI shows, drawn larger, into files beside those that hold the ordinary forms.
    void WriteLargeForms(int scale) {
        std::vector<std::string> paths;
        for (PlacedAsset& asset : m_Assets)
            if (IsForGUI(asset)) paths.push_back(asset.path);
        m_Cache.Fill(m_Content, paths, scale);

        std::map<OutputFile*, OutputFile*> files;
        for (const std::string& path : paths) {
            PlacedAsset& asset = *m_AssetsByPath.at(path);
            ContentNode form;
            m_Reader.FillPlainAsset(form, path, scale);
            if (form.objects.size() != asset.root.objects.size()) continue;
            OutputFile*& file = files[asset.file];
            if (!file) file = &AddFile(SerializedFile::GetLargeFormsPath(asset.file->name, scale));
            for (size_t k = 0; k < form.objects.size(); ++k) {
                form.objects[k].pathID = asset.root.objects[k].pathID;
                file->assetStarts[form.objects[k].pathID] = path; // those of a built-in asset don't stand together
            }
            WriteNode(form, *file);
        }
    }

    /// What nothing uses goes into no file, but its mistakes are found when they are made.
    void CheckUnusedAssets() {
        m_AssetFile = &AddFile("");
        for (const bool prefabs : {false, true}) // these last: one that stands in a level may point into that
            for (const auto& [path, source] : m_Content.assets)
                if (path.starts_with("Prefabs/") == prefabs && !m_AssetsByPath.contains(path) && !m_Reader.IsUsed(path))
                    PlaceAsset(path, *m_AssetFile);
        WritePlacedAssets();
    }

    /// What is for one of two network views with the same ID would reach the other.
    void CheckViewIDs(const ContentNode& node, std::map<std::string, std::string>& owners) {
        for (const ContentObject& object : node.objects) {
            const TextNode* number = nullptr;
            for (const TextNode* text : object.texts)
                if (const TextNode* id = object.layout->IsA("NetworkView") ? text->Find("m_ViewID") : nullptr)
                    if (const TextNode* changed = id->Find("m_ID")) number = changed;
            if (!number || number->scalar == "0") continue;
            const auto [owner, isFree] = owners.emplace(number->scalar, node.name);
            if (!isFree) m_Errors.Add(*number, "'" + node.name + "' has the view ID of '" + owner->second + "'.");
        }
        for (const auto& child : node.children) CheckViewIDs(*child, owners);
    }

    // Placing

    /// Puts an asset into a file, where it is written later, when all that it points to has a place.
    PlacedAsset& PlaceAsset(const std::string& path, OutputFile& file) {
        PlacedAsset& asset = m_Assets.emplace_back();
        m_AssetsByPath[path] = &asset;
        asset.path = path;
        asset.file = &file;
        m_Reader.FillAsset(asset.root, path);
        m_Names.Add(asset.root);
        if (file.IsBuiltin())
            AssignBuiltinPathIDs(asset, m_Content.assets.at(path));
        else {
            file.assetStarts[file.nextPathID] = path;
            file.AssignPathIDs(asset.root);
        }
        return asset;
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

    /// The right path often has the name behind another folder, or without its file's extension.
    [[noreturn]] void ThrowMissingAsset(const std::string& path) const {
        const std::string name = ToLowerCopy(StripExtension(GetFileNamePart(path)));
        std::vector<std::string> likely = m_Content.ListAssets("");
        std::erase_if(likely, [&](const auto& other) { return ToLowerCopy(GetFileNamePart(other)) != name; });
        if (likely.empty()) likely = m_Content.ListAssets(path.substr(0, path.find('/') + 1));
        throw WrongPath("There is no asset '" + path + "'." + SuggestName(StripExtension(path), likely));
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
        if (found.empty()) ThrowMissingAsset(assetPath);
        if (found.starts_with("Levels/")) throw WrongPath("Only a level's own objects can point into it.");
        const auto placed = m_AssetsByPath.find(found);
        if (placed != m_AssetsByPath.end()) return {placed->second, foundSteps};
        if (m_AssetFile->IsBuiltin()) throw WrongPath("Built-in resources can only point to each other.");
        return {&PlaceAsset(found, *m_AssetFile), foundSteps};
    }

    // Writing

    void WritePlacedAssets() {
        for (; m_WrittenAssets < m_Assets.size(); ++m_WrittenAssets) {
            PlacedAsset& asset = m_Assets[m_WrittenAssets];
            WriteNode(asset.root, *asset.file);
        }
    }

    void WriteNode(ContentNode& node, OutputFile& file) {
        std::deque<TextNode> structure;
        if (node.IsGameObject()) AddGameObjectFields(node, structure, m_Errors);

        for (const ContentObject& object : node.objects) {
            const PointerReader readPointer = [&](const TextNode& text, std::string_view kind) {
                return ReadPointer(text, kind, node, file, *object.layout);
            };
            CheckMeaningOfBytesStays(object);
            file.objects.push_back(
                {object.pathID, object.layout->classID,
                 BuildObjectBytes(object.layout->fields, object.bytes, object.texts, readPointer, m_Errors)});
            if (m_Errors.IsEmpty()) MoveStreamedDataOut(*object.layout, file.objects.back().bytes, file.streamedData);
        }
        for (const auto& child : node.children) WriteNode(*child, file);
    }

    /// Another class would be given the fields of a script, and plain arrays would be taken for packed ones and lost.
    void CheckMeaningOfBytesStays(const ContentObject& object) {
        const auto refuse = [&](const char* className, const std::string& field, const char* source) {
            if (!object.layout->IsA(className)) return;
            for (const TextNode* text : object.texts)
                if (const TextNode* entry = text->Find(field))
                    m_Errors.Add(*entry, "'" + field + "' follows from " + source + ".");
        };
        refuse("MonoBehaviour", "m_Script", "the name in front of the fields");
        if (!object.importedID) return;
        refuse("Mesh", "m_MeshCompression", "'compressed: true' in a .model file");
        refuse("AnimationClip", "m_Compressed", "'compressed: true' in the .clip file");
    }

    SerializedPointer ReadPointer(const TextNode& text, std::string_view kind, ContentNode& node, OutputFile& file,
                                  const ClassLayout& owner) {
        if (!text.file) { // the structure has path IDs, imported objects have the instance IDs of each other
            const int id = ParseInt(text.scalar);
            if (id >= 0) return {.fileID = 0, .pathID = id};
            const auto target = std::ranges::find(node.objects, id, &ContentObject::importedID);
            return {.fileID = 0, .pathID = target == node.objects.end() ? 0 : target->pathID};
        }
        try {
            const ContentPath path = ParsePath(text.scalar);
            const int kindID = ClassNameToID(kind); // -1 for a script
            const bool wantsAsset = kindID >= 0 && IsDerivedFromClassID(kindID, NamedObject::kClassID);
            if (wantsAsset && !path.LeadsToAsset() && !path.steps.empty() && path.steps[0].isName)
                ThrowMissingAsset(text.scalar);
            if (!path.LeadsToAsset())
                return {.fileID = 0, .pathID = ChooseObject(FollowPath(node, path), path, kind).pathID};
            const auto [asset, steps] = FindAsset(path);
            if (asset->root.objects.empty()) return {}; // reported already
            asset->isForGUI |= owner.IsA("MonoBehaviour") || owner.IsA("GUITexture");
            asset->needsPixels |= owner.IsA("TerrainData") || owner.IsA("PlayerSettings");
            const ContentObject& target = ChooseObject(FollowPath(asset->root, path, steps), path, kind);
            return file.MakePointer(*asset->file, target.pathID);
        } catch (const WrongPath& wrong) {
            m_Errors.Add(text, wrong.what());
            return {};
        }
    }

    const ContentFiles& m_Content;
    const ImportCache& m_Cache;
    ContentErrors& m_Errors;
    AssetReader m_Reader;
    LookedUpNames m_Names{m_Content.managers};
    std::deque<OutputFile> m_Files;
    OutputFile* m_AssetFile = nullptr; // where assets go that have no place yet
    std::deque<PlacedAsset> m_Assets;
    size_t m_WrittenAssets = 0;
    std::map<std::string, PlacedAsset*> m_AssetsByPath;
};

} // namespace

std::vector<DataFile> BuildContent(const ContentFiles& content, ContentErrors& errors,
                                   std::span<const ContentName> lookedUp, const ImportCache& cache) {
    std::vector<DataFile> files = ContentBuilder(content, cache, errors).Build(lookedUp);
    return errors.IsEmpty() ? std::move(files) : std::vector<DataFile>();
}

std::string BuildPack(const ContentFiles& content, ContentErrors& errors, const std::string& level) {
    FilesToPack files;
    for (const auto& [name, bytes] : ContentBuilder(content, ImportCache(), errors).BuildLevel(level))
        files.emplace_back(name, std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size()));
    return errors.IsEmpty() ? Pack(files) : "";
}

} // namespace Nuvak
