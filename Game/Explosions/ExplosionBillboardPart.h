#pragma once

#include "Game/Explosions/ExplosionPart.h"
#include "NuvakEngine/Rendering.h"

/// The haze of the blast: a plane that faces the camera, grows and weakens. Only where the device has image effects.
class ExplosionBillboardPart : public ExplosionPart {
public:
    Ref<Material> SourceMaterial; ///< the controller's when empty
    float ForwardOffset = 0.5f;
    float Strength = 64;           ///< what the shader's "_Strength" starts at
    float DefaultDuration = 0.25f; ///< what RestoreDefaults writes
    EXPLOSION_PART_FIELDS(SourceMaterial, ForwardOffset, Strength, DefaultDuration)

    void Explode() override;
    void RestoreDefaults() override;

    void Update();
    void OnDestroy();

private:
    void AnimatePlane();
    void RemovePlane();

    Ref<Transform> m_Plane;
    Ref<Material> m_PlaneMaterial;
    float m_Elapsed = 0;
};
