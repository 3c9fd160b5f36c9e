// Methods of scripts that other players may call through a view on the same game object:
//
//     void Chat::Say(std::string text, const NetworkMessageInfo& info) { ... }
//     IMPLEMENT_SCRIPT(Chat, CalledRemotely<&Chat::Say>)
//
//     GetComponent<NetworkView>()->RPC("Say", RPCMode::All, "Hello");
//
// Parameters are of the types that PackedArguments.h lists, and so are the arguments: 1 is no float. One of the type
// NetworkMessageInfo isn't sent, but filled in on arrival. The method may be a coroutine.
#pragma once

#include "Runtime/Network/PackedArguments.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace Nuvak {

/// A call on its way into a method.
struct PackMonoRPC {
    std::string_view name;
    BitReader arguments;
    NetworkMessageInfo info;

    /// The first script of the game object whose method takes these arguments. Null, and the reason in the log, when
    /// there is none. Runs no script.
    MonoBehaviour* FindReceiver(const GameObject& gameObject) const;
    void Invoke(MonoBehaviour& receiver) const;
};

/// Whether any script class has such a method.
bool IsRemoteMethodName(std::string_view name);
/// Whether one that a call on the game object can reach takes arguments of these types. If not, the reason is in the
/// log.
bool CheckRemoteCall(const GameObject& gameObject, std::string_view name, std::string_view types);

/// The one argument of a remote method in the table of its class.
struct RemoteArguments {
    StatePacker& packer;
    const NetworkMessageInfo& info;
    bool isTrial; ///< they are only unpacked

    void Unpack(NetworkMessageInfo& value) const { value = info; }
    void Unpack(auto& value) const { packer.Serialize(value); }
};

template <class S, class Result, class... Parameters>
Coroutine UnpackAndCall(Result (S::*method)(Parameters...), Script& script, const RemoteArguments& arguments) {
    std::tuple<std::remove_cvref_t<Parameters>...> values;
    std::apply([&](auto&... value) { (arguments.Unpack(value), ...); }, values);
    if (arguments.isTrial) return {};
    const auto call = [&](auto&... value) { return (static_cast<S&>(script).*method)(std::move(value)...); };
    if constexpr (std::same_as<Result, Coroutine>)
        return std::apply(call, values);
    else {
        std::apply(call, values);
        return {};
    }
}

template <class S, class Result, class... Parameters>
std::string_view ListParameterTypes(Result (S::*)(Parameters...)) {
    return ListArgumentTypes<std::remove_cvref_t<Parameters>...>();
}

/// For IMPLEMENT_SCRIPT, in place of CalledByName.
template <auto kMethod> void CalledRemotely(ScriptClass& scriptClass) {
    scriptClass.namedMethods.push_back({.name = GetMethodName<kMethod>(),
                                        .parameter = DescribeScriptParameter<RemoteArguments>(),
                                        .remoteParameters = ListParameterTypes(kMethod),
                                        .call = [](Script& script, const ScriptArgument& argument) {
                                            return UnpackAndCall(kMethod, script, argument.Get<RemoteArguments>());
                                        }});
}

} // namespace Nuvak
