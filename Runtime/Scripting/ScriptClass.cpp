#include "Runtime/Scripting/ScriptClass.h"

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

const ScriptClass* FindScriptClassByName(std::string_view name) {
    const auto found = std::ranges::find(scriptClasses, name, &ScriptClass::name);
    return found == scriptClasses.end() ? nullptr : *found;
}

} // namespace Nuvak
