#pragma once

#include "Game/Explosions/ExplosionPart.h"

/// Pushes the bodies around an explosion away and a little upwards, once for each of their colliders.
class ExplosionForcePart : public ExplosionPart {
public:
    float Radius = 0; ///< within which colliders are found; the push fades out at this times the size
    float Power = 0;
    Ref<GameObject> HitEffect; ///< a copy clings to each body
    float HitEffectLifetime = 0;
    float DefaultRadius = 50, DefaultPower = 4000; ///< what RestoreDefaults writes
    EXPLOSION_PART_FIELDS(Radius, Power, HitEffect, HitEffectLifetime, DefaultRadius, DefaultPower)

    void Explode() override;
    void RestoreDefaults() override;

private:
    void Hit(Transform& target) const;
    /// Nothing happens to what isn't there, or has no body, nor to the explosion's own body.
    void Push(Transform* target, float factor, float mostPerMass) const;
    void AttachHitEffect(Transform& target) const;
};
