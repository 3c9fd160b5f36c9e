#pragma once

#include "Game/Explosions/ExplosionPart.h"

/// Throws pieces in all directions, which last for the duration. It minds neither IsOn nor the threshold.
class ExplosionScatterPart : public ExplosionPart {
public:
    Ref<GameObject> Prefab; ///< has a Rigidbody
    int Count = 10;
    // These grow with the size.
    float Spread = 0; ///< how far from the middle they start; from the very middle they only fall
    float Speed = 15;
    float MinScale = 1, MaxScale = 1; ///< of the largest pieces
    EXPLOSION_PART_FIELDS(Prefab, Count, Spread, Speed, MinScale, MaxScale)

    void Explode() override;

private:
    void ThrowPiece() const;
};
