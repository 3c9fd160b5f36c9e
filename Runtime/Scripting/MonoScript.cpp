#include "Runtime/Scripting/MonoScript.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Scripting/ScriptClass.h"

namespace Nuvak {

const ScriptClass* MonoScript::GetScriptClass() const { return FindScriptClassByName(GetName()); }

template <class TransferFunction> void MonoScript::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(MonoScript)

} // namespace Nuvak
