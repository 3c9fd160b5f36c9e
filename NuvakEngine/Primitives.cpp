#include "NuvakEngine/Primitives.h"

#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Dynamics/Collider.h"
#include "Runtime/Loading/BuiltinResources.h"
#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Meshes/Renderer.h"

namespace Nuvak {

namespace {

/// By PrimitiveType.
constexpr struct {
    std::string_view name, collider, mesh;
} kPrimitives[] = {
    {"Sphere", "SphereCollider", "New-Sphere.fbx"},      {"Capsule", "CapsuleCollider", "New-Capsule.fbx"},
    {"Cylinder", "CapsuleCollider", "New-Cylinder.fbx"}, {"Cube", "BoxCollider", "Cube.fbx"},
    {"Plane", "MeshCollider", "New-Plane.fbx"},
};

} // namespace

Ref<GameObject> CreatePrimitive(PrimitiveType type) {
    const auto index = static_cast<size_t>(type);
    if (index >= std::size(kPrimitives)) return nullptr;
    const auto& [name, colliderClass, mesh] = kPrimitives[index];

    GameObject& object = CreateGameObjectWithComponents(name, {"MeshFilter", colliderClass, "MeshRenderer"});
    object.GetComponent<MeshFilter>()->SetMesh(GetBuiltinResource<Mesh>(mesh));
    ResetAndAwakeComponent(*object.GetComponent<Collider>());
    object.GetComponent<Renderer>()->SetMaterial(GetBuiltinResource<Material>("Default-Diffuse.mat"));
    return &object;
}

} // namespace Nuvak
