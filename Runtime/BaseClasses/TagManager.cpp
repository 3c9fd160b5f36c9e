#include "Runtime/BaseClasses/TagManager.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <array>
#include <map>

namespace Nuvak {

namespace {

constexpr int kLastUserTag = 30000;

struct NameTables {
    std::map<std::string, int, std::less<>> tagsByName;
    std::map<int, std::string> tagNames;
    std::array<std::string, 32> layerNames;
};

NameTables& GetTables() {
    static NameTables tables;
    return tables;
}

void LogDuplicate(const std::string& what, const std::string& name) {
    const Object* manager = GetManager<TagManager>();
    ReportMessage(what + ": " + name + " already registered", kLogMessage, manager ? manager->GetInstanceID() : 0);
}

} // namespace

void TagManager::SetupBuiltinTagsAndLayers() {
    GetTables() = {};
    constexpr std::pair<int, const char*> tags[] = {{0, "Untagged"},   {1, "Respawn"},    {2, "Finish"},
                                                    {3, "EditorOnly"}, {5, "MainCamera"}, {7, "GameController"},
                                                    {6, "Player"}};
    constexpr std::pair<int, const char*> layers[] = {
        {0, "Default"}, {1, "TransparentFX"}, {2, "Ignore Raycast"}, {4, "Water"}};
    for (const auto& [tag, name] : tags) RegisterTag(tag, name);
    for (const auto& [layer, name] : layers) RegisterLayer(layer, name);
}

void TagManager::RegisterTag(int tag, const std::string& name) {
    if (!GetTables().tagsByName.emplace(name, tag).second && !name.empty())
        LogDuplicate("Default GameObject Tag", name);
    if (!GetTables().tagNames.emplace(tag, name).second) LogDuplicate("Default GameObject Tag for name", name);
}

void TagManager::RegisterLayer(int layer, const std::string& name) {
    if (!name.empty() && FindLayerByName(name) != -1) LogDuplicate("Default GameObject BitMask", name);
    std::string& stored = GetTables().layerNames[static_cast<size_t>(layer)];
    if (stored.empty())
        stored = name;
    else
        LogDuplicate("Default GameObject BitMask for name", name);
}

std::string_view TagManager::GetTagName(int tag) {
    const auto found = GetTables().tagNames.find(tag);
    return found == GetTables().tagNames.end() ? std::string_view() : found->second;
}

int TagManager::FindTagByName(std::string_view name) {
    const auto found = GetTables().tagsByName.find(name);
    return found == GetTables().tagsByName.end() ? -1 : found->second;
}

std::vector<std::string> TagManager::ListTagNames() {
    std::vector<std::string> names;
    for (const auto& [name, tag] : GetTables().tagsByName)
        if (!name.empty()) names.push_back(name);
    return names;
}

std::string_view TagManager::GetLayerName(int layer) {
    if (layer >= 0 && layer < 32) return GetTables().layerNames[static_cast<size_t>(layer)];
    ReportMessage("Layer index out of bounds");
    return {};
}

int TagManager::FindLayerByName(std::string_view name) {
    const auto& names = GetTables().layerNames;
    const auto found = name.empty() ? names.end() : std::ranges::find(names, name);
    return found == names.end() ? -1 : static_cast<int>(found - names.begin());
}

template <class TransferFunction> void TagManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);

    std::vector<std::string> tags;
    for (auto tag = GetTables().tagNames.lower_bound(kFirstUserTag);
         tag != GetTables().tagNames.end() && tag->first <= kLastUserTag; ++tag)
        tags.push_back(tag->second);
    if (tags.empty() || !tags.back().empty()) tags.emplace_back(); // room for the next tag in an editor's list
    transfer.Transfer(tags, "tags");

    std::array<std::string, 32> layers = GetTables().layerNames;
    for (int layer = 0; layer < 32; ++layer) {
        const std::string name = FormatString(layer < kFirstUserLayer ? "Builtin Layer %d" : "User Layer %d", layer);
        transfer.Transfer(layers[static_cast<size_t>(layer)], name.c_str());
    }

    if constexpr (TransferFunction::kIsReading) {
        SetupBuiltinTagsAndLayers();
        for (size_t i = 0; i < tags.size(); ++i) RegisterTag(kFirstUserTag + static_cast<int>(i), tags[i]);
        for (int layer = kFirstUserLayer; layer < 32; ++layer) RegisterLayer(layer, layers[static_cast<size_t>(layer)]);
    }
}

IMPLEMENT_CLASS(TagManager)

} // namespace Nuvak
