// Errors that scripts meet.
#pragma once

#include "Runtime/Utilities/CallStack.h"

#include <stdexcept>
#include <string>

namespace Nuvak {

/// It ends the running message or coroutine step, the host logs it and the game goes on. Members of engine classes that
/// are there for scripts throw it too.
class ScriptException : public std::runtime_error {
public:
    explicit ScriptException(const std::string& message) : std::runtime_error(message) {}

    /// The line of the script that met it, however deep in the engine it was thrown.
    SourceLine FindScriptLine() const;

private:
    CallStack m_Calls;
};

/// A null or destroyed object was used.
struct NullReferenceException : ScriptException {
    NullReferenceException()
        : ScriptException("NullReferenceException: A null value was found where an object was required.") {}
};

struct IndexOutOfRangeException : ScriptException {
    IndexOutOfRangeException() : ScriptException("IndexOutOfRangeException: Array index is out of range.") {}
};

struct ArgumentException : ScriptException {
    explicit ArgumentException(const std::string& message) : ScriptException("ArgumentException: " + message) {}
};

/// An object is of another class than asked for.
struct InvalidCastException : ScriptException {
    InvalidCastException()
        : ScriptException("InvalidCastException: Cannot cast from source type to destination type.") {}
};

/// A number doesn't fit its type.
struct OverflowException : ScriptException {
    OverflowException() : ScriptException("OverflowException: Number overflow.") {}
};

/// A text is no number.
struct FormatException : ScriptException {
    FormatException() : ScriptException("FormatException: Input string was not in the correct format.") {}
};

// For checks in code that is inlined everywhere, which stays small this way.
[[noreturn, gnu::cold]] void ThrowNullReference();
[[noreturn, gnu::cold]] void ThrowIndexOutOfRange();

} // namespace Nuvak
