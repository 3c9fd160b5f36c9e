// Ends the source file of a script class:
//
//     IMPLEMENT_SCRIPT(Door)
//     IMPLEMENT_SCRIPT(Bell, RequiresComponent<AudioSource>, CalledByName<&Bell::Ring>)
//
// It finds the class's methods for messages by asking the compiler twice for each message. Does the class have a member
// of that name? In a class that derives from it and from another one with such a member, the name is ambiguous then,
// whatever its access and parameters. And can that member be called? If not, the build stops here.
#pragma once

#include "Runtime/Scripting/Script.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Serialize/PPtrVisitTransfer.h"
#include "Runtime/Serialize/TypeTree.h"

namespace Nuvak {

/// One struct for each message, named like it.
namespace ScriptMessages {

#define DECLARE_SCRIPT_MESSAGE(Name, ...)                                                                              \
    struct Name {                                                                                                      \
        static constexpr std::string_view kName = #Name;                                                               \
        struct Namesake {                                                                                              \
            void Name();                                                                                               \
        };                                                                                                             \
        template <class S> struct Both : S, Namesake {};                                                               \
                                                                                                                       \
        template <class S, class... Parameters> static void Call(Script& script, Parameters... parameters) {           \
            static_cast<S&>(script).Name(static_cast<Parameters>(parameters)...);                                      \
        }                                                                                                              \
        template <class S, class... Parameters> static void Receive(Script& script, const MessageData& data) {         \
            (void)data;                                                                                                \
            static_cast<S&>(script).Name(data.Get<Parameters>()...);                                                   \
        }                                                                                                              \
        template <class S> static constexpr bool IsHandledBy() {                                                       \
            if constexpr (requires { &Both<S>::Name; }) return false;                                                  \
            static_assert(                                                                                             \
                requires { &Both<S>::Name; } || requires { static_cast<void (S::*)(__VA_ARGS__)>(&S::Name); },         \
                "To receive this message, a script declares: public: void " #Name "(" #__VA_ARGS__ ");");              \
            return true;                                                                                               \
        }                                                                                                              \
        template <class S> static constexpr ScriptMethod<__VA_ARGS__> Find() {                                         \
            if constexpr (IsHandledBy<S>()) return &Call<S __VA_OPT__(, ) __VA_ARGS__>;                                \
            return nullptr;                                                                                            \
        }                                                                                                              \
        template <class S> static constexpr ScriptMethod<const MessageData&> FindReceiver() {                          \
            if constexpr (IsHandledBy<S>()) return &Receive<S __VA_OPT__(, ) __VA_ARGS__>;                             \
            return nullptr;                                                                                            \
        }                                                                                                              \
    };
DIRECT_SCRIPT_MESSAGES(DECLARE_SCRIPT_MESSAGE)
ENGINE_SCRIPT_MESSAGES(DECLARE_SCRIPT_MESSAGE)
#undef DECLARE_SCRIPT_MESSAGE

/// The one message that may be a coroutine.
struct Start {
    struct Namesake {
        void Start();
    };
    template <class S> struct Both : S, Namesake {};

    template <class S> static constexpr Coroutine (*Find())(Script&) {
        if constexpr (requires { &Both<S>::Start; })
            return nullptr;
        else if constexpr (requires { static_cast<Coroutine (S::*)()>(&S::Start); })
            return [](Script& script) { return static_cast<S&>(script).Start(); };
        else {
            static_assert(
                requires { static_cast<void (S::*)()>(&S::Start); },
                "To receive this message, a script declares: public: void Start(); or Coroutine Start();");
            return [](Script& script) {
                static_cast<S&>(script).Start();
                return Coroutine();
            };
        }
    }
};

/// A message for the lists of behaviours, which hold nothing but the script and this function.
template <class Message, class S> void CallUpdate(void* receiver) {
    Script& script = *static_cast<Script*>(receiver);
    if (MonoBehaviour::OwesStart(script)) [[unlikely]]
        return MonoBehaviour::PayStartBeforeUpdate(script, &CallUpdate<Message, S>);
    GuardScriptCall(&script, Message::kName, [&] { Message::template Call<S>(script); });
}
template <class Message, class S> constexpr auto FindUpdate() -> void (*)(void*) {
    if constexpr (Message::template IsHandledBy<S>()) return &CallUpdate<Message, S>;
    return nullptr;
}

} // namespace ScriptMessages

/// For IMPLEMENT_SCRIPT: components that AddComponent adds before the script, and that can't be removed while it is
/// there.
template <class T> void RequiresComponent(ScriptClass& scriptClass) {
    scriptClass.requiredComponents.push_back(&ComponentType::Of<T>);
}

template <class> struct NamedMethodTraits;
template <class S, class Result> struct NamedMethodTraits<Result (S::*)()> {
    static ScriptParameter Describe() { return {}; }
    template <auto kMethod> static Result Call(Script& script, const ScriptArgument&) {
        return (static_cast<S&>(script).*kMethod)();
    }
    static constexpr bool kIsCoroutine = std::is_same_v<Result, Coroutine>;
};
template <class S, class Result, class Parameter> struct NamedMethodTraits<Result (S::*)(Parameter)> {
    using Value = std::remove_cvref_t<Parameter>;
    static ScriptParameter Describe() { return DescribeScriptParameter<Value>(); }
    template <auto kMethod> static Result Call(Script& script, const ScriptArgument& argument) {
        return (static_cast<S&>(script).*kMethod)(argument.Get<Value>());
    }
    static constexpr bool kIsCoroutine = std::is_same_v<Result, Coroutine>;
};

template <auto kMethod> auto GetMethodName() {
    const std::string_view text = __PRETTY_FUNCTION__; // "... [with auto kMethod = &Bell::Ring]"
    const size_t start = text.rfind(':') + 1;
    return text.substr(start, text.size() - 1 - start);
}

/// For IMPLEMENT_SCRIPT: a method that SendMessage, messages of native code and animation events find by its name. It
/// has at most one parameter and may be a coroutine.
template <auto kMethod> void CalledByName(ScriptClass& scriptClass) {
    using Traits = NamedMethodTraits<decltype(kMethod)>;
    scriptClass.namedMethods.push_back({.name = GetMethodName<kMethod>(),
                                        .parameter = Traits::Describe(),
                                        .call = [](Script& script, const ScriptArgument& argument) {
                                            if constexpr (Traits::kIsCoroutine)
                                                return Traits::template Call<kMethod>(script, argument);
                                            else {
                                                Traits::template Call<kMethod>(script, argument);
                                                return Coroutine();
                                            }
                                        }});
}

template <class S>
ScriptClass DescribeScriptClass(std::string_view name, std::initializer_list<void (*)(ScriptClass&)> traits) {
    ScriptClass scriptClass;
    scriptClass.name = name;
    scriptClass.instanceSize = sizeof(S);
    if constexpr (!std::is_abstract_v<S>)
        scriptClass.create = []() -> std::unique_ptr<Script> { return std::make_unique<S>(); };
    scriptClass.isInstance = [](const Script& script) { return dynamic_cast<const S*>(&script) != nullptr; };
    if constexpr (requires { S::ResetStatics(); }) scriptClass.resetStatics = &S::ResetStatics;
    // Taking their addresses also instantiates them for classes that derive from this one.
    scriptClass.transfers = {
        static_cast<ScriptTransfer<TypeTreeBuildTransfer>>(&S::template Transfer<TypeTreeBuildTransfer>),
        static_cast<ScriptTransfer<BinaryWriteTransfer>>(&S::template Transfer<BinaryWriteTransfer>),
        static_cast<ScriptTransfer<BinaryReadTransfer>>(&S::template Transfer<BinaryReadTransfer>),
        static_cast<ScriptTransfer<PPtrVisitTransfer>>(&S::template Transfer<PPtrVisitTransfer>)};

#define FIND_SCRIPT_METHOD(Name, ...) scriptClass.Name = ScriptMessages::Name::Find<S>();
    DIRECT_SCRIPT_MESSAGES(FIND_SCRIPT_METHOD)
#undef FIND_SCRIPT_METHOD
#define FIND_SCRIPT_METHOD(Name, ...)                                                                                  \
    scriptClass.engineMessages[MessageIdentifier(#Name).id] = ScriptMessages::Name::FindReceiver<S>();
    ENGINE_SCRIPT_MESSAGES(FIND_SCRIPT_METHOD)
#undef FIND_SCRIPT_METHOD
    scriptClass.Start = ScriptMessages::Start::Find<S>();
    scriptClass.updateFixed = ScriptMessages::FindUpdate<ScriptMessages::FixedUpdate, S>();
    scriptClass.update = ScriptMessages::FindUpdate<ScriptMessages::Update, S>();
    scriptClass.updateLate = ScriptMessages::FindUpdate<ScriptMessages::LateUpdate, S>();

    for (const auto addTrait : traits) addTrait(scriptClass);
    return scriptClass;
}

#define IMPLEMENT_SCRIPT(ClassName, ...)                                                                               \
    template <> const Nuvak::ScriptClass& Nuvak::GetScriptClass<ClassName>() {                                         \
        static const ScriptClass scriptClass = DescribeScriptClass<ClassName>(#ClassName, {__VA_ARGS__});              \
        return scriptClass;                                                                                            \
    }

} // namespace Nuvak
