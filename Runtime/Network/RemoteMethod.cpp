#include "Runtime/Network/RemoteMethod.h"

#include "Runtime/Network/NetworkLog.h"
#include "Runtime/Utilities/SuggestName.h"

#include <algorithm>

namespace Nuvak {

/// "Bell::Ring(int)"
static std::string PrintDeclaration(const ScriptClass& scriptClass, const NamedScriptMethod& method) {
    return std::string(scriptClass.name).append("::").append(method.name).append(method.remoteParameters);
}

bool IsRemoteMethodName(std::string_view name) {
    return std::ranges::any_of(GetScriptClasses(), [&](const ScriptClass* scriptClass) {
        const NamedScriptMethod* method = scriptClass->LookUpMethodByName(name);
        return method && method->IsRemote();
    });
}

bool CheckRemoteCall(const GameObject& gameObject, std::string_view name, std::string_view types) {
    const ScriptClass* misfit = nullptr;
    const auto takesCall = [&](const ScriptClass* scriptClass) {
        const NamedScriptMethod* method = scriptClass->LookUpMethodByName(name);
        if (!method || !method->IsRemote()) return false;
        if (method->remoteParameters == types) return true;
        misfit = scriptClass;
        return false;
    };
    for (int i = 0; i < gameObject.GetComponentCount(); ++i) {
        const auto* component = DynamicCast<MonoBehaviour>(gameObject.GetComponentAtIndex(i));
        if (component && component->GetScript() && takesCall(&component->GetScriptClass())) return true;
    }
    // The others may have more scripts there.
    if (!misfit && std::ranges::any_of(GetScriptClasses(), takesCall)) return true;
    if (misfit)
        NetworkError("Sending RPC '%s%s' failed because it is declared as %s.", name, types,
                     PrintDeclaration(*misfit, *misfit->LookUpMethodByName(name)));
    else
        NetworkError("Sending RPC '%s' failed because no script has that RPC: IMPLEMENT_SCRIPT lists it as "
                     "CalledRemotely<&Class::%s>.%s",
                     name, name, SuggestName(name, ListNamedMethods(true)));
    return false;
}

MonoBehaviour* PackMonoRPC::FindReceiver(const GameObject& gameObject) const {
    for (int i = 0; i < gameObject.GetComponentCount(); ++i) {
        auto* component = DynamicCast<MonoBehaviour>(gameObject.GetComponentAtIndex(i));
        if (!component) continue;
        if (!component->GetScript()) {
            NetworkError("RPC call failed because the script couldn't be loaded. The function was '%s'.", name);
            return nullptr;
        }
        const NamedScriptMethod* method = component->GetScriptClass().LookUpMethodByName(name);
        if (!method) continue;
        if (!method->IsRemote()) {
            NetworkError("RPC call failed because the function '%s' in '%s' does not have the RPC attribute. You need "
                         "to add the RPC attribute in front of the function declaration\nHere that is "
                         "CalledRemotely<&%s::%s>, in the script's IMPLEMENT_SCRIPT.",
                         name, component->GetScriptClassName(), component->GetScriptClassName(), name);
            return nullptr;
        }
        StatePacker packer(arguments);
        (void)method->call(*component->GetScript(), RemoteArguments{packer, info, true});
        if (packer.IsOk() && packer.IsAtEnd()) return component;
        NetworkError("Failed to invoke arriving RPC method because the parameters didn't match the function "
                     "declaration. '%s' of '%s'.\nHere that is %s.",
                     name, component->GetScriptClassName(), PrintDeclaration(component->GetScriptClass(), *method));
    }
    NetworkError("RPC call failed because the function '%s' does not exist in any script attached to'%s'", name,
                 gameObject.GetName());
    return nullptr;
}

void PackMonoRPC::Invoke(MonoBehaviour& receiver) const {
    StatePacker packer(arguments);
    receiver.CallMethodByName(name, RemoteArguments{packer, info, false});
}

} // namespace Nuvak
