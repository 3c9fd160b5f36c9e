#include "Tools/ClassLayouts.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/BaseClasses/TransferUtility.h"
#include "Runtime/Scripting/MonoBehaviour.h"
#include "Runtime/Scripting/Script.h"
#include "Runtime/Scripting/ScriptClass.h"

#include <algorithm>

namespace Nuvak {

bool ClassLayout::IsA(std::string_view kind) const { return std::ranges::find(kinds, kind) != kinds.end(); }

/// A fresh object of an engine class, or a component with a script of the class; null when there is no such class.
static std::unique_ptr<Object> MakeObject(std::string_view className) {
    const ScriptClass* scriptClass = FindScriptClassByName(className);
    if (!scriptClass) return std::unique_ptr<Object>(Object::ProduceObject(ClassNameToID(className), 0));
    if (!scriptClass->create) return nullptr;
    std::unique_ptr<Object> component(Object::ProduceObject(MonoBehaviour::kClassID, 0));
    static_cast<MonoBehaviour&>(*component).AssignScript(*scriptClass);
    return component;
}

/// Null for an engine class.
static const ScriptClass* GetScriptClassOf(const Object& object) {
    const auto* component = dynamic_cast<const MonoBehaviour*>(&object);
    return component && component->GetScript() ? &component->GetScriptClass() : nullptr;
}

static std::vector<std::string> ListKinds(const Object& object) {
    std::vector<std::string> kinds;
    if (GetScriptClassOf(object))
        for (const ScriptClass* scriptClass : GetScriptClasses())
            if (scriptClass->isInstance(*static_cast<const MonoBehaviour&>(object).GetScript()))
                kinds.emplace_back(scriptClass->name);
    for (const RegisteredClass* record = FindRegisteredClass(object.GetClassID()); record;
         record = FindRegisteredClass(record->baseID))
        kinds.emplace_back(record->entry->name);
    return kinds;
}

static std::vector<std::string> ListRequired(const Object& object) {
    std::vector<std::string> required;
    for (const int classID : GetRequiredComponentClasses(object.GetClassID()))
        required.emplace_back(ClassIDToName(classID));
    if (const ScriptClass* scriptClass = GetScriptClassOf(object))
        for (const auto& getType : scriptClass->requiredComponents) {
            const ComponentType type = getType();
            required.emplace_back(type.scriptClass ? type.scriptClass->name : ClassIDToName(type.classID));
        }
    return required;
}

ClassLayouts::ClassLayouts() {
    // What a TagManager stores belongs to the whole process, so its defaults are those from before content is read.
    TagManager::SetupBuiltinTagsAndLayers();
    Find("TagManager");
}

const ClassLayout* ClassLayouts::Find(std::string_view name) {
    if (const auto known = m_Layouts.find(name); known != m_Layouts.end()) return known->second.get();
    std::unique_ptr<ClassLayout>& layout = m_Layouts[std::string(name)];

    const std::unique_ptr<Object> object = MakeObject(name);
    if (!object) return nullptr;
    layout = std::make_unique<ClassLayout>(std::string(name), object->GetClassID(), ListKinds(*object),
                                           ListRequired(*object));
    GenerateTypeTree(*object, layout->fields);
    layout->fields.type = name;
    layout->defaults = WriteObjectToBuffer(*object);
    return layout.get();
}

const ClassLayout* ClassLayouts::FindStored(int classID, std::span<const std::byte> bytes) {
    if (classID != MonoBehaviour::kClassID) return Find(ClassIDToName(classID));
    const std::unique_ptr<Object> component(Object::ProduceObject(classID, 0));
    ReadObjectFromBuffer(*component, bytes);
    return Find(static_cast<MonoBehaviour&>(*component).GetScriptClassName());
}

std::vector<std::string> ListTextFields(const TypeTree& fields) {
    const bool isComponent = FindTypeTreeByPath(fields, "m_GameObject");
    std::vector<std::string> names;
    for (const auto& field : fields.children)
        if (std::ranges::count(kStructureFields, field->name) == 0 && !(isComponent && field->name == "m_Script"))
            names.push_back(field->name);
    return names;
}

std::vector<std::string> ListClassNames(std::string_view baseClass) {
    std::vector<std::string> names;
    const int baseID = ClassNameToID(baseClass);
    for (const int classID : CollectDerivedClassIDs(baseID, true))
        if (classID != MonoBehaviour::kClassID && classID != Component::kClassID)
            names.emplace_back(ClassIDToName(classID));
    if (IsDerivedFromClassID(MonoBehaviour::kClassID, baseID))
        for (const ScriptClass* scriptClass : GetScriptClasses())
            if (scriptClass->create) names.emplace_back(scriptClass->name);
    return names;
}

std::string WithArticle(std::string_view className) {
    constexpr std::string_view kVowels = "AEIO"; // a U is a "you" in their names
    return (kVowels.find(className.substr(0, 1)) == kVowels.npos ? "a " : "an ") + std::string(className);
}

void ReadTagsAndLayers(std::span<const std::byte> tagManagerBytes) {
    const std::unique_ptr<Object> manager(Object::ProduceObject(TagManager::kClassID, 0));
    ReadObjectFromBuffer(*manager, tagManagerBytes);
}

} // namespace Nuvak
