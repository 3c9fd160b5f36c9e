#include "Tools/ClassLayouts.h"

#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/TransferUtility.h"

#include <algorithm>

static ScriptClassSource* scriptClasses = nullptr;

void SetScriptClassSource(ScriptClassSource* source) { scriptClasses = source; }

bool ClassLayout::IsA(std::string_view kind) const { return std::ranges::find(kinds, kind) != kinds.end(); }

static std::vector<std::string> GetEngineKinds(int classID) {
    std::vector<std::string> kinds;
    for (const RegisteredClass* record = FindRegisteredClass(classID); record;
         record = FindRegisteredClass(record->baseID))
        kinds.emplace_back(record->entry->name);
    return kinds;
}

ClassLayouts::ClassLayouts() {
    // What a TagManager stores belongs to the whole process, so its defaults are those from before content is read.
    TagManager::SetupBuiltinTagsAndLayers();
    Find("TagManager");
}

const ClassLayout* ClassLayouts::Find(std::string_view name) {
    if (const auto known = m_Layouts.find(name); known != m_Layouts.end()) return known->second.get();
    std::unique_ptr<ClassLayout>& layout = m_Layouts[std::string(name)];

    std::unique_ptr<Object> object(Object::ProduceObject(ClassNameToID(name), 0));
    const bool isScript = !object && scriptClasses;
    if (isScript) object = scriptClasses->CreateComponent(name);
    if (!object) return nullptr;

    layout = std::make_unique<ClassLayout>(std::string(name), object->GetClassID());
    if (isScript) layout->kinds = scriptClasses->GetKinds(name);
    std::ranges::copy(GetEngineKinds(layout->classID), std::back_inserter(layout->kinds));
    GenerateTypeTree(*object, layout->fields);
    layout->fields.type = name;
    layout->defaults = WriteObjectToBuffer(*object);
    return layout.get();
}

const ClassLayout* ClassLayouts::FindStored(int classID, std::span<const std::byte> bytes) {
    const std::string_view name = ClassIDToName(classID);
    return name == "MonoBehaviour" && scriptClasses ? Find(scriptClasses->ReadClassName(bytes)) : Find(name);
}

std::vector<std::string> ListClassNames(std::string_view baseClass) {
    std::vector<std::string> names;
    if (const int baseID = ClassNameToID(baseClass); baseID != -1)
        for (const int classID : CollectDerivedClassIDs(baseID, true)) names.emplace_back(ClassIDToName(classID));
    if (scriptClasses && (baseClass == "Component" || baseClass == "MonoBehaviour"))
        std::ranges::copy(scriptClasses->GetClassNames(), std::back_inserter(names));
    return names;
}

void ReadTagsAndLayers(std::span<const std::byte> tagManagerBytes) {
    const std::unique_ptr<Object> manager(Object::ProduceObject(TagManager::kClassID, 0));
    ReadObjectFromBuffer(*manager, tagManagerBytes);
}
