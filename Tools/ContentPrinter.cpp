#include "Tools/ContentPrinter.h"

#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Loading/SerializedFile.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/ContentFiles.h"
#include "Tools/ContentTree.h"
#include "Tools/FieldText.h"
#include "Tools/StreamedData.h"

#include <algorithm>
#include <climits>
#include <deque>
#include <ranges>
#include <set>
#include <sstream>

namespace Nuvak {

namespace {

/// What a game object stores beside its components.
TextNode DescribeGameObjectFields(const ContentObject& gameObject) {
    constexpr std::string_view kLeftOut[] = {"m_Component"};
    return DescribeObjectBytes(gameObject.layout->fields, gameObject.bytes, gameObject.layout->defaults, {}, kLeftOut);
}

/// A serialised file, its objects sorted into the assets and places that they came from.
class StoredFile {
public:
    struct Place {
        const ContentAsset* asset; ///< null for what stands before the first asset: global managers
        const ContentNode* node;
        size_t objectIndex;

        const ContentObject& GetObject() const { return node->objects[objectIndex]; }
    };

    StoredFile(const std::string& path, ClassLayouts& layouts) : m_Name(GetFileNamePart(path)) {
        if (!IsRegularFile(path)) throw std::runtime_error("There is no file '" + path + "'.");
        const std::unique_ptr<SerializedFile> file = SerializedFile::Open(path);
        if (!file) throw std::runtime_error("'" + path + "' can't be read.");
        m_ExternalPaths = file->GetExternalPaths();
        std::ranges::replace(m_ExternalPaths, kBuiltinResourcesPath, kBuiltinResourcesFile);
        std::string streamedData;
        if (const std::string beside = SerializedFile::GetStreamedDataPath(path); IsRegularFile(beside))
            ReadWholeFileToString(streamedData, beside);
        for (const SerializedFile::Entry& entry : file->GetEntries()) {
            std::vector<std::byte>& bytes = m_Bytes.emplace_back(file->ReadObjectBytes(entry));
            const ClassLayout* layout = layouts.FindStored(entry.classID, bytes);
            if (!layout) Fail(entry.pathID, "has an unknown class, " + std::to_string(entry.classID));
            MoveStreamedDataBack(*layout, bytes, std::as_bytes(std::span(streamedData)));
            m_Objects[entry.pathID] = {.layout = layout, .pathID = entry.pathID, .bytes = bytes, .texts = {}};
        }
        SortIntoAssets(file->GetRemark());
    }

    const std::string& GetName() const { return m_Name; }
    const std::string& GetExternalPath(int fileID) const {
        const auto index = static_cast<size_t>(fileID) - 1;
        if (index >= m_ExternalPaths.size()) throw std::runtime_error("'" + m_Name + "' points into an unnamed file.");
        return m_ExternalPaths[index];
    }
    const ContentNode& GetManagers() const { return m_Managers; }
    const std::deque<ContentAsset>& GetAssets() const { return m_Assets; }

    const Place& FindObject(int pathID) const {
        const auto place = m_Places.find(pathID);
        if (place == m_Places.end()) Fail(pathID, "is pointed to, but isn't there");
        return place->second;
    }

private:
    using Objects = std::map<int, ContentObject>; // by path ID

    [[noreturn]] void Fail(int pathID, const std::string& reason) const {
        throw std::runtime_error("Object " + std::to_string(pathID) + " of '" + m_Name + "' " + reason + ".");
    }

    /// The builder notes at which object each asset begins. A built-in one may begin again after others.
    void SortIntoAssets(const std::string& contents) {
        std::map<int, std::string> assetStarts;
        std::istringstream lines(contents);
        for (std::string line; std::getline(lines, line);)
            assetStarts[ParseInt(line)] = line.substr(std::min(line.size(), line.find(' ') + 1));

        const int firstStart = assetStarts.empty() ? INT_MAX : assetStarts.begin()->first;
        TakeObjects(m_Managers, nullptr, m_Objects.begin(), m_Objects.lower_bound(firstStart));
        for (auto start = assetStarts.begin(); start != assetStarts.end(); ++start) {
            const auto next = std::next(start);
            const auto begun = std::ranges::find(m_Assets, start->second, &ContentAsset::path);
            ContentAsset& asset = begun == m_Assets.end() ? m_Assets.emplace_back() : *begun;
            asset.path = start->second;
            SortAsset(asset, m_Objects.lower_bound(start->first),
                      next == assetStarts.end() ? m_Objects.end() : m_Objects.lower_bound(next->first));
        }
        for (const auto& [pathID, object] : m_Objects)
            if (!m_Places.contains(pathID)) Fail(pathID, "belongs to nothing");
    }

    void SortAsset(ContentAsset& asset, Objects::iterator begin, Objects::iterator end) {
        asset.root.name = GetFileNamePart(asset.path);
        const auto isGameObject = [](const auto& entry) { return entry.second.GetClassName() == "GameObject"; };
        const auto firstGameObject = std::find_if(begin, end, isGameObject);
        if (asset.path.starts_with("Prefabs/") && firstGameObject == begin && begin != end) {
            TakeGameObject(asset.root, asset, begin->first);
            return;
        }
        TakeObjects(asset.root, &asset, begin, firstGameObject);
        for (auto entry = firstGameObject; entry != end; ++entry)
            if (isGameObject(*entry) && GetPointer(FindTransform(entry->second), "m_Father").pathID == 0)
                TakeGameObject(asset.root.AddChild(""), asset, entry->first);
    }

    void TakeObjects(ContentNode& node, const ContentAsset* asset, Objects::iterator begin, Objects::iterator end) {
        for (auto entry = begin; entry != end; ++entry) TakeObject(node, asset, entry->first);
    }

    void TakeObject(ContentNode& node, const ContentAsset* asset, int pathID) {
        const auto object = m_Objects.find(pathID);
        if (object == m_Objects.end()) Fail(pathID, "is missing");
        if (!m_Places.emplace(pathID, Place(asset, &node, node.objects.size())).second)
            Fail(pathID, "stands in two places");
        node.objects.push_back(object->second);
    }

    void TakeGameObject(ContentNode& node, const ContentAsset& asset, int pathID) {
        TakeObject(node, &asset, pathID);
        const ContentObject& gameObject = m_Objects.at(pathID);
        if (gameObject.GetClassName() != "GameObject") Fail(pathID, "should be a game object");
        const TextNode fields = DescribeGameObjectFields(gameObject);
        if (const TextNode* name = fields.Find("m_Name")) node.name = name->scalar;
        for (const SerializedPointer component : GetPointers(gameObject, "m_Component"))
            TakeObject(node, &asset, component.pathID);
        for (const SerializedPointer child : GetPointers(FindTransform(gameObject), "m_Children"))
            TakeGameObject(node.AddChild(""), asset, GetPointer(GetObject(child.pathID), "m_GameObject").pathID);
    }

    const ContentObject& GetObject(int pathID) const {
        const auto object = m_Objects.find(pathID);
        if (object == m_Objects.end()) Fail(pathID, "is missing");
        return object->second;
    }

    const ContentObject& FindTransform(const ContentObject& gameObject) const {
        for (const SerializedPointer pointer : GetPointers(gameObject, "m_Component"))
            if (const ContentObject& component = GetObject(pointer.pathID); component.GetClassName() == "Transform")
                return component;
        Fail(gameObject.pathID, "has no transform");
    }

    static std::vector<SerializedPointer> GetPointers(const ContentObject& object, std::string_view field) {
        return FindPointers(object.layout->fields, object.bytes, field);
    }
    static SerializedPointer GetPointer(const ContentObject& object, std::string_view field) {
        const std::vector<SerializedPointer> pointers = GetPointers(object, field);
        return pointers.empty() ? SerializedPointer() : pointers[0];
    }

    std::string m_Name;
    std::vector<std::string> m_ExternalPaths;
    std::deque<std::vector<std::byte>> m_Bytes;
    Objects m_Objects;
    ContentNode m_Managers;
    std::deque<ContentAsset> m_Assets;
    std::map<int, Place> m_Places; // by path ID
};

class DataPrinter {
public:
    explicit DataPrinter(std::string folder) : m_Folder(std::move(folder)) {}

    std::string Print(const std::string& name) {
        // The first file names the layers and tags of all.
        if (IsRegularFile(JoinPath(m_Folder, "mainData")))
            for (const ContentObject& manager : Open("mainData").GetManagers().objects)
                if (manager.GetClassName() == "TagManager") ReadTagsAndLayers(manager.bytes);

        const StoredFile& file = Open(name);
        std::string text;
        const TextNode managers = DescribeObjects(file, nullptr, file.GetManagers());
        if (!managers.children.empty()) text = PrintText(managers);
        for (const ContentAsset& asset : file.GetAssets())
            text += PrintAssetHeader(asset.path) + PrintText(DescribeAsset(file, asset));
        return text;
    }

private:
    StoredFile& Open(const std::string& name) {
        std::unique_ptr<StoredFile>& file = m_Files[name];
        if (!file) file = std::make_unique<StoredFile>(JoinPath(m_Folder, name), m_Layouts);
        return *file;
    }

    TextNode DescribeAsset(const StoredFile& file, const ContentAsset& asset) {
        if (asset.root.IsGameObject()) {
            TextNode text = TextNode::Map();
            text.Add(asset.root.name, DescribeGameObject(file, asset, asset.root));
            return text;
        }
        TextNode text = DescribeObjects(file, &asset, asset.root);
        const auto isSecond = [&](const TextNode& entry) { return text.Find(entry.key) != &entry; };
        if (std::ranges::any_of(text.children, isSecond)) { // a map holds each name once
            TextNode list = TextNode::List();
            for (const TextNode& entry : text.children) list.Add(MakeItem(entry.key, entry));
            return list;
        }
        if (!asset.root.children.empty()) text.Add("objects", DescribeChildren(file, asset, asset.root));
        return text;
    }

    /// Managers or assets by their classes.
    TextNode DescribeObjects(const StoredFile& file, const ContentAsset* asset, const ContentNode& node) {
        TextNode text = TextNode::Map();
        for (const ContentObject& object : node.objects) {
            TextNode fields = DescribeFields(file, asset, node, object);
            if (asset && object.layout->HasName()) {
                // Assets are called like their files, unless a text says otherwise.
                const TextNode* name = fields.Find("m_Name");
                if (!name)
                    fields.Add("m_Name", TextNode::Scalar(""));
                else if (name->scalar == node.name)
                    fields.children.erase(fields.children.begin() + (name - fields.children.data()));
            } else if (fields.children.empty())
                continue;
            text.Add(object.GetClassName(), std::move(fields));
        }
        return text;
    }

    TextNode DescribeGameObject(const StoredFile& file, const ContentAsset& asset, const ContentNode& node) {
        TextNode text = TextNode::Map();
        text.isFlow = false;
        const TextNode fields = DescribeGameObjectFields(node.objects[0]);
        if (const TextNode* layer = fields.Find("m_Layer")) {
            const std::string_view name = TagManager::GetLayerName(ParseInt(layer->scalar));
            text.Add("layer", name.empty() ? *layer : TextNode::Scalar(std::string(name)));
        }
        if (const TextNode* tag = fields.Find("m_Tag")) {
            const std::string_view name = TagManager::GetTagName(ParseInt(tag->scalar));
            text.Add("tag", name.empty() ? *tag : TextNode::Scalar(std::string(name)));
        }
        if (!fields.Find("m_IsActive")) text.Add("active", TextNode::Scalar("false"));

        TextNode components = TextNode::List();
        components.isFlow = false;
        for (size_t i = 1; i < node.objects.size(); ++i) {
            const ContentObject& component = node.objects[i];
            TextNode componentFields = DescribeFields(file, &asset, node, component);
            // A plain transform in the first place comes by itself.
            if (i == 1 && component.GetClassName() == "Transform" && componentFields.children.empty()) continue;
            components.Add(MakeItem(component.GetClassName(), std::move(componentFields)));
        }
        if (!components.children.empty()) text.Add("components", std::move(components));
        if (!node.children.empty()) text.Add("children", DescribeChildren(file, asset, node));
        return text;
    }

    TextNode DescribeChildren(const StoredFile& file, const ContentAsset& asset, const ContentNode& node) {
        TextNode list = TextNode::List();
        list.isFlow = false;
        for (const auto& child : node.children)
            list.Add(MakeItem(child->name, DescribeGameObject(file, asset, *child)));
        return list;
    }

    /// "Name: ..." or the name alone.
    static TextNode MakeItem(const std::string& name, TextNode body) {
        if (body.children.empty()) return TextNode::Scalar(name);
        TextNode item = TextNode::Map();
        item.isFlow = false;
        item.Add(name, std::move(body));
        return item;
    }

    TextNode DescribeFields(const StoredFile& file, const ContentAsset* asset, const ContentNode& node,
                            const ContentObject& object) {
        const PointerPrinter printPointer = [&](SerializedPointer pointer, std::string_view kind) {
            const StoredFile& targetFile = pointer.fileID == 0 ? file : Open(file.GetExternalPath(pointer.fileID));
            const StoredFile::Place& target = targetFile.FindObject(pointer.pathID);
            if (!target.asset || !target.GetObject().layout->IsA(kind))
                throw std::runtime_error("A pointer of '" + file.GetName() + "' leads to no " + std::string(kind) +
                                         ".");
            return target.asset == asset ? PrintPath(node, *target.node, target.GetObject(), kind)
                                         : PrintPath(*target.asset, *target.node, target.GetObject(), kind);
        };
        return DescribeObjectBytes(object.layout->fields, object.bytes, object.layout->defaults, printPointer,
                                   kStructureFields);
    }

    std::string m_Folder;
    ClassLayouts m_Layouts;
    std::map<std::string, std::unique_ptr<StoredFile>> m_Files;
};

} // namespace

std::string PrintDataFile(const std::string& path) {
    return DataPrinter(GetParentPath(path)).Print(GetFileNamePart(path));
}

} // namespace Nuvak
