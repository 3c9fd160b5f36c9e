#include "Runtime/Meshes/LocalAABB.h"

#include "Runtime/Meshes/MeshFilter.h"
#include "Runtime/Meshes/Renderer.h"

namespace Nuvak {

bool CalculateLocalAABB(const GameObject& gameObject, AABB& box) {
    const Renderer* renderer = gameObject.GetComponent<Renderer>();
    if (renderer && gameObject.IsActive() && renderer->HasSomethingToDraw()) {
        box = renderer->GetLocalAABB();
        return true;
    }
    const MeshFilter* filter = gameObject.GetComponent<MeshFilter>();
    const Mesh* mesh = filter ? filter->GetSharedMesh() : nullptr;
    box = mesh ? mesh->GetBounds() : AABB{};
    return mesh != nullptr;
}

AABB GetBoundsToFit(const Component& component, const AABB& otherwise) {
    AABB bounds;
    const GameObject* gameObject = component.GetGameObject();
    return gameObject && CalculateLocalAABB(*gameObject, bounds) ? bounds : otherwise;
}

} // namespace Nuvak
