#include "Tools/ClassLayouts.h"

#include "Runtime/BaseClasses/Object.h"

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
    BinaryWriteTransfer write(layout->defaults);
    object->VirtualTransfer(write);
    return layout.get();
}

const ClassLayout* ClassLayouts::FindStored(int classID, std::span<const std::byte> bytes) {
    const std::string_view name = ClassIDToName(classID);
    return name == "MonoBehaviour" && scriptClasses ? Find(scriptClasses->ReadClassName(bytes)) : Find(name);
}

std::vector<std::string> ListClassNames(std::string_view baseClass) {
    std::vector<std::string> names;
    for (const int classID : CollectDerivedClassIDs(ClassNameToID(baseClass), true))
        names.emplace_back(ClassIDToName(classID));
    if (scriptClasses && baseClass == "Component")
        std::ranges::copy(scriptClasses->GetClassNames(), std::back_inserter(names));
    return names;
}
