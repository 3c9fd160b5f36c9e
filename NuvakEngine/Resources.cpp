#include "NuvakEngine/Resources.h"

#include "Runtime/Loading/ResourceManager.h"
#include "Runtime/Scripting/ScriptComponents.h"

namespace Nuvak {

Object* Resources::LoadObject(std::string_view path, const ComponentType& type) {
    return GetManager<ResourceManager>()->Load(path, [&](Object& asset) -> Object* {
        if (auto* component = DynamicCast<Component>(&asset))
            return IsComponentOfType(*component, type) ? component : nullptr;
        if (IsDerivedFromClassID(asset.GetClassID(), type.classID)) return &asset;
        const auto* prefab = DynamicCast<GameObject>(&asset);
        return prefab ? GetComponentByScriptType(*prefab, type) : nullptr;
    });
}

} // namespace Nuvak
