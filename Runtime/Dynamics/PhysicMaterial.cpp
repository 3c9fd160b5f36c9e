#include "Runtime/Dynamics/PhysicMaterial.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Dynamics/PhysicsManager.h"

#include <cmath>

namespace Nuvak {

PhysicMaterial::~PhysicMaterial() {
    if (m_SceneMaterial) GetPhysicsScene().DestroyMaterial(m_SceneMaterial);
}

SurfaceMaterial PhysicMaterial::GetSurface() const {
    SurfaceMaterial surface = m_Surface;
    for (float* value : {&surface.dynamicFriction, &surface.staticFriction, &surface.bounciness,
                         &surface.dynamicFriction2, &surface.staticFriction2})
        if (*value < 0 || !std::isfinite(*value)) *value = 0;
    surface.bounciness = ClampToUnitRange(surface.bounciness);
    const float length = surface.frictionDirection2.Length();
    const bool hasDirection = length >= 0.1f && std::isfinite(length);
    surface.frictionDirection2 = hasDirection ? surface.frictionDirection2 / length : Vector3f::kZero;
    return surface;
}

MaterialId PhysicMaterial::GetSceneMaterial() {
    if (!m_SceneMaterial) m_SceneMaterial = GetPhysicsScene().CreateMaterial(GetSurface());
    return m_SceneMaterial;
}

void PhysicMaterial::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (m_SceneMaterial) GetPhysicsScene().SetMaterial(m_SceneMaterial, GetSurface());
    if (auto* manager = GetManager<PhysicsManager>()) manager->LoadDefaultMaterial();
}

template <class TransferFunction> void PhysicMaterial::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Surface.dynamicFriction, "dynamicFriction");
    transfer.Transfer(m_Surface.staticFriction, "staticFriction");
    transfer.Transfer(m_Surface.bounciness, "bounciness");
    transfer.Transfer(m_Surface.frictionCombine, "frictionCombine");
    transfer.Transfer(m_Surface.bounceCombine, "bounceCombine");
    transfer.Transfer(m_Surface.frictionDirection2, "frictionDirection2");
    transfer.Transfer(m_Surface.dynamicFriction2, "dynamicFriction2");
    transfer.Transfer(m_Surface.staticFriction2, "staticFriction2");
}

IMPLEMENT_CLASS(PhysicMaterial)

} // namespace Nuvak
