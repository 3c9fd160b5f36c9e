#pragma once

#include "Runtime/Scripting/ImplementScript.h"

using namespace Nuvak;

/// Makes script classes of a test known to content and AddComponent, for the rest of the program.
template <class... Classes> void RegisterTestScripts() {
    const auto add = [](const ScriptClass& scriptClass) {
        if (FindScriptClassByName(scriptClass.name) != &scriptClass) RegisterScriptClass(scriptClass);
    };
    (add(GetScriptClass<Classes>()), ...);
}
