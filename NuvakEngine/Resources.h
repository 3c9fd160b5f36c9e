#pragma once

#include "Runtime/Scripting/Ref.h"
#include "Runtime/Scripting/ScriptClass.h"

namespace Nuvak {

/// The assets that the project lists in its ResourceManager.
namespace Resources {

Object* LoadObject(std::string_view path, const ComponentType& type);

/// The first asset of the type under a path, whatever its case, or null. A component is that of a prefab.
template <class T = Object> Ref<T> Load(std::string_view path) {
    return FromEngineObject<T>(LoadObject(path, ComponentType::Of<T>()));
}

} // namespace Resources

} // namespace Nuvak
