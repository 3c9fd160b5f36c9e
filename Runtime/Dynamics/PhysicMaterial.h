#pragma once

#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/PhysicsKit/PhysicsTypes.h"

namespace Nuvak {

/// The surface of colliders: how it rubs and bounces, and how that combines with the surface that it touches. One that
/// says nothing else has a friction of 0.4; a collider without a material, and without a default one, has 0.6.
class PhysicMaterial : public NamedObject {
    DECLARE_CLASS(PhysicMaterial, NamedObject)
public:
    ~PhysicMaterial() override;

    /// The stored values, brought into their ranges.
    SurfaceMaterial GetSurface() const;
    /// The material in the physics scene, which gets it when the first collider asks.
    MaterialId GetSceneMaterial();

    void Awake(AwakeMode mode) override;

private:
    SurfaceMaterial m_Surface = {.dynamicFriction = 0.4f, .staticFriction = 0.4f};
    MaterialId m_SceneMaterial;
};

} // namespace Nuvak
