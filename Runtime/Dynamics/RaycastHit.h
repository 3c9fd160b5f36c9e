#pragma once

#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Dynamics/Collider.h"
#include "Runtime/Dynamics/Rigidbody.h"
#include "Runtime/Scripting/Ref.h"

namespace Nuvak {

/// Where a ray meets a collider, in the world.
struct RaycastHit {
    Vector3f point;
    Vector3f normal;
    uint32_t faceIndex = 0; ///< the triangle of a mesh
    float distance = 0;
    float u = 0, v = 0; ///< the weights of that triangle's second and third corner
    Ref<Collider> collider;

    /// That of the collider's body, or its own without one. Null without a collider.
    Ref<Transform> GetTransform() const {
        return collider ? collider->GetReceiver().GetComponent<Transform>() : nullptr;
    }
};

} // namespace Nuvak
