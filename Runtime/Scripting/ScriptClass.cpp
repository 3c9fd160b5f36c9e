#include "Runtime/Scripting/ScriptClass.h"

#include "Runtime/Utilities/SuggestName.h"

#include <algorithm>
#include <stdexcept>

namespace Nuvak {

static std::vector<const ScriptClass*> scriptClasses;

bool ScriptArgument::Fits(const ScriptParameter& parameter) const {
    switch (parameter.kind) {
    case ScriptArgumentKind::None: return true;
    case ScriptArgumentKind::Enum:
        return m_Parameter.kind == parameter.kind || m_Parameter.kind == ScriptArgumentKind::Int;
    case ScriptArgumentKind::Object: {
        if (m_Parameter.kind != parameter.kind) return false;
        const Object* object = Get<Object*>();
        return !object || IsDerivedFromClassID(object->GetClassID(), parameter.classID);
    }
    default: return m_Parameter.kind == parameter.kind && *m_Parameter.type == *parameter.type;
    }
}

const NamedScriptMethod* ScriptClass::LookUpMethodByName(std::string_view methodName) const {
    const auto method = std::ranges::find(namedMethods, methodName, &NamedScriptMethod::name);
    return method == namedMethods.end() ? nullptr : &*method;
}

void RegisterScriptClass(const ScriptClass& scriptClass) {
    if (FindScriptClassByName(scriptClass.name))
        throw std::runtime_error("The script class " + std::string(scriptClass.name) + " is listed twice.");
    scriptClasses.push_back(&scriptClass);
    if (scriptClass.resetStatics) scriptClass.resetStatics(); // the first call notes the values
}

void ResetScriptStatics() {
    for (const ScriptClass* scriptClass : scriptClasses)
        if (scriptClass->resetStatics) scriptClass->resetStatics();
}

std::span<const ScriptClass* const> GetScriptClasses() { return scriptClasses; }

std::vector<std::string> ListNamedMethods(bool areRemoteCalls) {
    std::vector<std::string> names;
    for (const ScriptClass* scriptClass : scriptClasses)
        for (const NamedScriptMethod& method : scriptClass->namedMethods)
            if (method.IsRemote() == areRemoteCalls) names.emplace_back(method.name);
    return names;
}

std::string ExplainUnknownMethod(std::string_view name) {
    const std::vector<std::string> names = ListNamedMethods(false);
    if (std::ranges::find(names, name) != names.end()) return "";
    const std::string text(name);
    return "No script has a method '" + text +
           "' that is called by name: IMPLEMENT_SCRIPT lists it as CalledByName<&Class::" + text + ">." +
           SuggestName(name, names);
}

const ScriptClass* FindScriptClassByName(std::string_view name) {
    const auto found = std::ranges::find(scriptClasses, name, &ScriptClass::name);
    return found == scriptClasses.end() ? nullptr : *found;
}

} // namespace Nuvak
