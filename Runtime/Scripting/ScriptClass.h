// The table of script classes. A script class is registered by IMPLEMENT_SCRIPT at the end of its source file and one
// line in the list of the game's scripts; from then on scenes and AddComponent find it by its name.
#pragma once

#include "Runtime/Scripting/ScriptArgument.h"
#include "Runtime/Scripting/ScriptMessages.h"

#include <memory>
#include <span>
#include <tuple>

namespace Nuvak {

struct ScriptClass;

/// What scripts mean by the type of a component: an engine class or a script class, with all that derives from it.
struct ComponentType {
    int classID;
    const ScriptClass* scriptClass = nullptr; ///< null for an engine class

    template <class T> static ComponentType Of();
};

/// One for each transfer kind.
template <class TransferFunction> using ScriptTransfer = void (Script::*)(TransferFunction& transfer);

struct ScriptClass {
    std::string_view name;
    size_t instanceSize = 0;
    std::unique_ptr<Script> (*create)() = nullptr;      ///< null for an abstract class
    bool (*isInstance)(const Script& script) = nullptr; ///< of this class or one derived from it
    void (*resetStatics)() = nullptr;                   ///< null for a class without SCRIPT_STATICS
    std::tuple<ScriptTransfer<TypeTreeBuildTransfer>, ScriptTransfer<BinaryWriteTransfer>,
               ScriptTransfer<BinaryReadTransfer>, ScriptTransfer<PPtrVisitTransfer>>
        transfers;

    // The methods for messages; null for those that the class doesn't have.
#define DECLARE_SCRIPT_METHOD(Name, ...) ScriptMethod<__VA_ARGS__> Name = nullptr;
    DIRECT_SCRIPT_MESSAGES(DECLARE_SCRIPT_METHOD)
#undef DECLARE_SCRIPT_METHOD
    Coroutine (*Start)(Script& script) = nullptr;
    std::array<ScriptMethod<const MessageData&>, kMessageTable.size()> engineMessages = {};

    // The same updates for the lists of behaviours: they pay "Start", take the script itself and don't throw.
    void (*updateFixed)(void* script) = nullptr;
    void (*update)(void* script) = nullptr;
    void (*updateLate)(void* script) = nullptr;

    std::vector<NamedScriptMethod> namedMethods;
    std::vector<ComponentType (*)()> requiredComponents; ///< asked late, since classes may require each other

    const NamedScriptMethod* LookUpMethodByName(std::string_view methodName) const;
};

/// The description of one class. IMPLEMENT_SCRIPT defines it.
template <class S> const ScriptClass& GetScriptClass();

/// Fills the table, before any object is read. Throws std::runtime_error for a name that is there already.
void RegisterScriptClass(const ScriptClass& scriptClass);
/// The same without the headers of the classes.
template <class... Classes> struct ScriptList {
    static void Register() { (RegisterScriptClass(GetScriptClass<Classes>()), ...); }
};

/// Gives the statics of all script classes their first values.
void ResetScriptStatics();

std::span<const ScriptClass* const> GetScriptClasses();
/// The methods that some class lists for remote calls, or for all others.
std::vector<std::string> ListNamedMethods(bool areRemoteCalls);
/// Why nobody hears a call by name; empty when some class has such a method.
std::string ExplainUnknownMethod(std::string_view name);
/// Null when no registered class has the name.
const ScriptClass* FindScriptClassByName(std::string_view name);

template <class T> ComponentType ComponentType::Of() {
    static_assert(sizeof(T) > 0, "Include the header of the class");
    if constexpr (requires { T::kClassID; })
        return {T::kClassID};
    else
        return {GetClassTableEntry("MonoBehaviour").id, &GetScriptClass<T>()};
}

} // namespace Nuvak
