// Methods that native code, animations or the network call by name, with at most one argument of a type that is only
// known while the game runs.
#pragma once

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/Scripting/Coroutine.h"

#include <type_traits>
#include <typeinfo>

namespace Nuvak {

class Script;

enum class ScriptArgumentKind {
    None,
    Int,
    Float,
    Bool,
    Text,
    Enum,
    Object, ///< an engine object of a certain class
    Record, ///< any other type, known to both sides
};

/// What the parameter of a method is.
struct ScriptParameter {
    ScriptArgumentKind kind = ScriptArgumentKind::None;
    const std::type_info* type = nullptr;
    int classID = 0; ///< of an object
};

template <class T> ScriptParameter DescribeScriptParameter() {
    using Value = std::remove_cvref_t<T>;
    using Pointee = std::remove_pointer_t<Value>;
    ScriptParameter parameter{.type = &typeid(Value)};
    if constexpr (std::is_same_v<Value, int>)
        parameter.kind = ScriptArgumentKind::Int;
    else if constexpr (std::is_same_v<Value, float>)
        parameter.kind = ScriptArgumentKind::Float;
    else if constexpr (std::is_same_v<Value, bool>)
        parameter.kind = ScriptArgumentKind::Bool;
    else if constexpr (std::is_same_v<Value, std::string>)
        parameter.kind = ScriptArgumentKind::Text;
    else if constexpr (std::is_enum_v<Value>)
        parameter.kind = ScriptArgumentKind::Enum;
    else if constexpr (std::is_pointer_v<Value> && std::is_base_of_v<Object, Pointee>) {
        parameter.kind = ScriptArgumentKind::Object;
        parameter.classID = Pointee::kClassID;
    } else
        parameter.kind = ScriptArgumentKind::Record;
    return parameter;
}

/// A value on its way to a method. Refers to what it was made from.
class ScriptArgument {
public:
    ScriptArgument() = default;
    template <class T> ScriptArgument(const T& value) : m_Parameter(DescribeScriptParameter<T>()), m_Value(&value) {}

    /// Whether a method with such a parameter takes the value. Whole numbers serve as enumerators, and a method without
    /// a parameter takes anything.
    bool Fits(const ScriptParameter& parameter) const;

    /// The value, for a parameter that it fits.
    template <class T> const T& Get() const { return *static_cast<const T*>(m_Value); }

private:
    ScriptParameter m_Parameter;
    const void* m_Value = nullptr;
};

/// A method that a script class lists as called by name.
struct NamedScriptMethod {
    std::string_view name;
    ScriptParameter parameter;
    std::string_view remoteParameters = {}; ///< "(int, float)", when other players may call it
    /// Only for an argument that fits. The result is empty unless the method is a coroutine.
    Coroutine (*call)(Script& script, const ScriptArgument& argument);

    bool IsRemote() const { return !remoteParameters.empty(); }
};

} // namespace Nuvak
