#include "Runtime/Network/RemoteMethod.h"

#include "Runtime/Network/NetworkLog.h"

#include <algorithm>

namespace Nuvak {

bool IsRemoteMethodName(std::string_view name) {
    return std::ranges::any_of(GetScriptClasses(), [&](const ScriptClass* scriptClass) {
        const NamedScriptMethod* method = scriptClass->LookUpMethodByName(name);
        return method && method->isRemoteCall;
    });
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
        if (!method->isRemoteCall) {
            NetworkError("RPC call failed because the function '%s' in '%s' does not have the RPC attribute. You need "
                         "to add the RPC attribute in front of the function declaration\nHere that is "
                         "CalledRemotely<&%s::%s>, in the script's IMPLEMENT_SCRIPT.",
                         name, component->GetScriptClassName(), component->GetScriptClassName(), name);
            return nullptr;
        }
        StatePacker packer(arguments);
        (void)method->call(*component->GetScript(), RemoteArguments{packer, info, true});
        if (packer.IsOk()) return component;
        NetworkError("Failed to invoke arriving RPC method because the parameters didn't match the function "
                     "declaration. '%s' of '%s'.",
                     name, component->GetScriptClassName());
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
