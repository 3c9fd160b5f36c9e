#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

class RandomPitchSound;
class RiderRagdoll;

/// On the parts of the rider that must not be hit: says which hits throw him off, and makes his fall heard.
class CollisionClassifier : public Script {
public:
    Ref<GameObject> RiderRoot;
    float ImpactThreshold = 0; ///< the most that he stands: the speed of a hit times the greater of the two masses
    SCRIPT_FIELDS(RiderRoot, ImpactThreshold)

    void Start();
    void Update();
    void OnCollisionEnter(Collision& collision);
    /// Makes him jump off. Called by name.
    void Eject();

    /// Whether the other side never throws him off, wherever it hits him or his bike.
    static bool IsHarmless(const Collision& collision);

private:
    bool IsTooHard(const Collision& collision) const;
    void ThrowOff();

    Ref<RiderRagdoll> m_Ragdoll;
    Ref<RandomPitchSound> m_HitSound;
    bool m_IsTiltPart = false;
};
