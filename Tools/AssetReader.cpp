#include "Tools/AssetReader.h"

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Shaders/Shader.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/FieldText.h"
#include "Tools/Import/Importers.h"
#include "Tools/ShaderCheck.h"

namespace Nuvak {

// Managers

void AssetReader::ReadProjectTags() {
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

std::vector<std::string> AssetReader::ListLevels() {
    const TextNode* settings = m_Content.managers.Find("BuildSettings");
    std::vector<std::string> paths;
    for (const TextNode& level : ReadList(settings ? settings->Find("levels") : nullptr, m_Errors)) {
        const std::string& path = level.scalar;
        if (!path.starts_with("Levels/") || !m_Content.assets.contains(path))
            m_Errors.Add(level,
                         "There is no level '" + path + "'." + SuggestName(path, m_Content.ListAssets("Levels/")));
        else if (std::ranges::count(paths, path))
            m_Errors.Add(level, "'" + path + "' stands here twice.");
        else
            paths.push_back(path);
    }
    if (paths.empty() && m_Errors.IsEmpty())
        m_Errors.Add("Project.yaml", 0, "No levels. Expected 'BuildSettings: {levels: [Levels/...]}'.");
    return paths;
}

void AssetReader::FillGlobalManagers(ContentNode& node) {
    AddManagers(node, m_Content.managers, 0, kFirstLevelManagerSlot, {});
    if (ContentObject* mapper = node.FindObject("ScriptMapper"))
        mapper->texts.insert(mapper->texts.begin(), &m_OwnTexts.emplace_back(ListShaders()));
}

void AssetReader::AddManagers(ContentNode& node, const TextNode& text, int firstSlot, int endSlot,
                              std::vector<std::string> otherNames) {
    std::vector<std::string> names = std::move(otherNames);
    for (int slot = 0; slot < static_cast<int>(kManagerSlots.size()); ++slot) {
        const ClassLayout* layout = m_Layouts.Find(kManagerSlots[static_cast<size_t>(slot)]);
        if (!layout) continue;
        const TextNode* const fields = text.Find(layout->name);
        const bool isHere = slot >= firstSlot && slot < endSlot;
        if (isHere || fields) names.push_back(layout->name);
        if (isHere)
            node.AddObject(*layout, fields);
        else if (fields)
            m_Errors.Add(*fields, "'" + layout->name + "' belongs " +
                                      (slot < kFirstLevelManagerSlot ? "into Project.yaml." : "into each level."));
    }
    CheckKeys(text, names, "There is no manager", m_Errors);
}

/// The ScriptMapper's fields: every shader is found by the name in its text.
TextNode AssetReader::ListShaders() const {
    TextNode fields = TextNode::Map();
    TextNode& list = fields.Add("m_Shaders", TextNode::Map()).Add("m_ObjectToName", TextNode::List());
    ShaderCheck check;
    for (const auto& [path, source] : m_Content.assets) {
        const TextNode* const stored = FindAssetField(source.text, "Shader", "m_Script");
        std::string script = stored ? stored->scalar : "";
        const bool hasFile = ToLowerCopy(GetExtension(source.importedFile)) == "shader";
        if (hasFile) ReadWholeFileToString(script, source.importedFile);
        if (script.empty()) continue;

        Lumora::ParserShader shader;
        Lumora::ShaderErrors errors;
        const bool isRead = ParseShaderText(script, shader, errors) && !errors.HasErrors();
        TextNode& pair = list.Add(TextNode::List());
        pair.Add(TextNode::Scalar(PrintAssetPath(path))).file = std::make_shared<std::string>(path);
        pair.Add(TextNode::Scalar(shader.name));
        if (isRead) check.Add(std::move(shader), hasFile ? source.importedFile : "");
    }
    check.Run(m_Errors);
    return fields;
}

// Assets

void AssetReader::FillAsset(ContentNode& root, const std::string& path) {
    const ContentSource& source = m_Content.assets.at(path);
    if (path.starts_with("Levels/")) {
        AddManagers(root, source.text, kFirstLevelManagerSlot, static_cast<int>(kManagerSlots.size()), {"objects"});
        m_GameObjects.AddChildren(root, source.text.Find("objects"));
    } else if (path.starts_with("Prefabs/"))
        m_GameObjects.FillPrefab(root, path);
    else
        FillPlainAsset(root, path);
}

void AssetReader::FillPlainAsset(ContentNode& root, const std::string& path, int scale) {
    root.name = GetFileNamePart(path);
    const ContentSource& source = m_Content.assets.at(path);
    ContentErrors tooLarge;
    const StoredImport& imported =
        m_Imports.emplace_back(m_Cache.Import(path, source, scale > 1 ? tooLarge : m_Errors, scale));
    if (!tooLarge.IsEmpty()) return;
    for (const StoredImport::Object& stored : imported.objects) {
        ContentObject& object = root.AddObject(*m_Layouts.FindStored(stored.classID, stored.bytes));
        object.bytes = stored.bytes;
        object.importedID = stored.instanceID;
    }
    const TextNode& importerText = m_OwnTexts.emplace_back(ParseText(imported.text, source.importedFile, m_Errors));
    for (const TextNode* text : {&importerText, &source.text}) {
        std::map<std::string, size_t> counts;
        for (const NamedItem& item : ReadNamedItems(*text, m_Errors)) AddAssetText(root, item, ++counts[item.name]);
    }
    if (root.objects.empty() && source.importedFile.empty() && source.text.file &&
        source.text.kind == TextNode::Kind::Null)
        m_Errors.Add(source.text, "This asset is empty. Expected its class and fields, like 'Material: {...}'.");
    // Assets are called like their files, unless a text says otherwise, or an importer has named a script class.
    TextNode& name = m_OwnTexts.emplace_back(TextNode::Map());
    name.Add("m_Name", TextNode::Scalar(root.name));
    for (ContentObject& object : root.objects)
        if (object.layout->HasName() && !(object.importedID && object.layout->IsA("MonoScript")))
            object.texts.insert(object.texts.begin(), &name);
}

/// The second text of a class is for its second object.
void AssetReader::AddAssetText(ContentNode& node, const NamedItem& item, size_t number) {
    if (ContentObject* object = node.FindObject(item.name, number)) return object->texts.push_back(&item.body);
    const ClassLayout* layout = m_Layouts.Find(item.name);
    if (layout && (layout->IsA("NamedObject") || layout->IsA("MonoBehaviour"))) {
        node.AddObject(*layout, &item.body);
        return;
    }
    if (item.name.starts_with("m_")) {
        const std::string owner = node.objects.empty() ? "Material" : node.objects[0].GetClassName();
        return m_Errors.Add(item.place,
                            "Expected a class in front of its fields: '" + owner + ": {" + item.name + ": ...}'.");
    }
    std::vector<std::string> classes = ListClassNames("NamedObject");
    std::ranges::copy(ListClassNames("MonoBehaviour"), std::back_inserter(classes));
    m_Errors.Add(item.place, "There is no class of assets '" + item.name + "', and no script in Game/Scripts.cpp." +
                                 SuggestName(item.name, classes));
}

} // namespace Nuvak
