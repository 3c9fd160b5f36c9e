#include "Runtime/BaseClasses/ScriptException.h"

namespace Nuvak {

SourceLine ScriptException::FindScriptLine() const {
    const auto isScript = [](std::string_view file) { return file.starts_with("Game/") || file.starts_with("Tests/"); };
    return m_Calls.FindLine(isScript).value_or(SourceLine());
}

void ThrowNullReference() { throw NullReferenceException(); }

void ThrowIndexOutOfRange() { throw IndexOutOfRangeException(); }

} // namespace Nuvak
