// Bodies that blow up, once in a ride, and throw a rider nearby off his bike. Beside the script stand an
// ExplosionController, an AudioSource and a renderer.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

namespace Nuvak {
class AudioClip;
}

/// A spent one is hidden and touches only the ground. It is whole again when the ride is over.
class Explosive : public Script {
public:
    Ref<AudioClip> ExplosionClip;

    void Update();
    void Explode();

protected:
    bool IsArmed() const;

private:
    /// Whether it is seen and can be hit.
    void SetWhole(bool isWhole);
    void ThrowRiderOff() const;

    bool m_IsWhole = true;
};

/// Goes off while both wheels touch it. Other hits only knock.
class ExplosiveObject : public Explosive {
public:
    Ref<AudioClip> HitClip;
    SCRIPT_FIELDS(ExplosionClip, HitClip)

    void Update();
    void OnCollisionEnter(Collision& collision);
    void OnCollisionExit(Collision& collision) { NoteTouch(collision, false); }

private:
    void NoteTouch(const Collision& collision, bool touches);

    bool m_FrontTouches = false, m_RearTouches = false;
};

/// Goes off at the touch of anything but the ground. A fixed one is in nobody's way.
class ProximityExploder : public Explosive {
public:
    SCRIPT_FIELDS(ExplosionClip)

    void Update();
    void OnCollisionEnter(Collision& collision) { Touch(collision.GetGameObject()); }
    void OnTriggerEnter(Collider& other) { Touch(GetGameObject(other)); }

private:
    void Touch(const GameObject& other);
};
