// How components are added by name when the name is a script's. The script host stands in a later room and fills this.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"

namespace Nuvak {

/// Null when it adds none: with the reason in `error`, or leaving that as it is when no script has the name.
using ScriptAdder = Component* (*)(GameObject& gameObject, std::string_view className, std::string& error);

void SetScriptAdder(ScriptAdder adder);

} // namespace Nuvak
