// What the wheels tell the BikeController of the ground, and what is seen and heard of them. A wheel may touch several
// things at once, so its touches are counted.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"
#include "NuvakEngine/Rendering.h"

namespace Nuvak {
class AudioClip;
class AudioSource;
class ParticleEmitter;
} // namespace Nuvak

/// On the front wheel.
class SurfaceAligner : public Script {
public:
    void OnCollisionEnter(Collision&);
    void OnCollisionStay(Collision& collision);
    void OnCollisionExit(Collision&);

private:
    int m_Touches = 0;
};

/// On the rear wheel, which also raises dust and is heard rolling, or flapping once it is flat.
class WheelEffects : public Script {
public:
    Ref<ParticleEmitter> DustEmitter;
    Ref<AudioClip> RollClip, FlatClip;
    float MaxDustSpeed = 20;
    SCRIPT_FIELDS(DustEmitter, RollClip, FlatClip, MaxDustSpeed)

    void Start();
    void Update();
    void OnCollisionEnter(Collision& collision);
    void OnCollisionStay(Collision& collision);
    void OnCollisionExit(Collision& collision);
    void OnDestroy() { Destroy(m_DustMaterial); }

private:
    void CountTouch(const Collision& collision, int change);
    void RaiseDust(float spin);

    Ref<Rigidbody> m_Body;
    Ref<AudioSource> m_Audio;
    Ref<Material> m_DustMaterial; ///< the renderer's own, which would outlive it
    int m_Touches = 0, m_GroundTouches = 0;
    bool m_IsGroundDusty = true;
};

/// The bulge of a flat tyre, a child of its wheel: shown where the wheel stands on something. Its model runs along z,
/// and the rear one's father is turned half round about y.
class RotatingPart : public Script {
public:
    void Start();
    void Update();

private:
    bool m_IsRear = false;
};
