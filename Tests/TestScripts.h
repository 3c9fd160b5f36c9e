// Scripts of the engine's tests. A game may have others of the same names, and is linked to the same program: so these,
// and all else that tests share, stand in a namespace.
#pragma once

#include "Runtime/Scripting/ImplementScript.h"

#include <algorithm>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// Makes script classes of a test known to content and AddComponent, for the rest of the program. They take the place
/// of the game's that are called like them.
template <class... Classes> void RegisterTestScripts() {
    const auto add = [](const ScriptClass& scriptClass) {
        const auto known = std::ranges::find(GetScriptClasses(), scriptClass.name, &ScriptClass::name);
        if (known == GetScriptClasses().end()) return RegisterScriptClass(scriptClass);
        const_cast<const ScriptClass*&>(*known) = &scriptClass;
    };
    (add(GetScriptClass<Classes>()), ...);
}

} // namespace Tests
} // namespace Nuvak
