// The kinds of errors that scripts meet most.
#pragma once

#include "Runtime/BaseClasses/ScriptException.h"

/// A null or destroyed object was used.
struct NullReferenceException : ScriptException {
    explicit NullReferenceException(std::source_location where = std::source_location::current())
        : ScriptException("NullReferenceException: A null value was found where an object was required.", where) {}
};

struct IndexOutOfRangeException : ScriptException {
    explicit IndexOutOfRangeException(std::source_location where = std::source_location::current())
        : ScriptException("IndexOutOfRangeException: Array index is out of range.", where) {}
};

struct ArgumentException : ScriptException {
    explicit ArgumentException(const std::string& message, std::source_location where = std::source_location::current())
        : ScriptException("ArgumentException: " + message, where) {}
};

/// An object is of another class than asked for.
struct InvalidCastException : ScriptException {
    explicit InvalidCastException(std::source_location where = std::source_location::current())
        : ScriptException("InvalidCastException: Cannot cast from source type to destination type.", where) {}
};

/// A number doesn't fit its type.
struct OverflowException : ScriptException {
    explicit OverflowException(std::source_location where = std::source_location::current())
        : ScriptException("OverflowException: Number overflow.", where) {}
};

/// A text is no number.
struct FormatException : ScriptException {
    explicit FormatException(std::source_location where = std::source_location::current())
        : ScriptException("FormatException: Input string was not in the correct format.", where) {}
};
