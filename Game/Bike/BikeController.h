#pragma once

#include "Game/Bike/BikeControls.h"
#include "Game/Bike/EngineSound.h"
#include "Game/Bike/TurnCounter.h"
#include "NuvakEngine/Physics.h"

namespace Nuvak {
class ParticleEmitter;
}

class RiderRagdoll;

/// On the bike's frame: turns the player's input into motion, is the engine's voice, and celebrates somersaults. Any
/// touch of the frame throws the rider off. There is one bike at a time, so its parts share their state in statics.
class BikeController : public Script {
public:
    // What the player asks for, as in BikeControls.
    static inline float InputA = 0;         ///< throttle
    static inline float InputB = 0;         ///< lean
    static inline float InputC = 0;         ///< brake
    static inline bool InputActive = false; ///< zoom out
    static float GetThrottle() { return InputA; }
    static float GetLean() { return InputB; }
    static bool IsBraking() { return InputC != 0; }
    static bool IsZoomAskedFor() { return InputActive; }

    // The front wheel has the SurfaceAligner and a sphere collider, the rear wheel the WheelEffects and a capsule.
    static inline bool AlignerContact = false, WheelContact = false; ///< the opposite: it touches nothing
    static constexpr bool &IsFrontUp = AlignerContact, &IsRearUp = WheelContact;
    static inline bool SphereTyreFlat = false, CapsuleTyreFlat = false;
    static inline Quaternion AlignerNormal, WheelNormal; ///< from level ground to what the wheel stands on
    static bool IsInTheAir() { return IsFrontUp && IsRearUp; }

    SCRIPT_STATICS(InputA, InputB, InputC, InputActive, AlignerContact, WheelContact, SphereTyreFlat, CapsuleTyreFlat,
                   AlignerNormal, WheelNormal, s_Controls)

    Ref<Rigidbody> DriveWheel, OtherWheel;
    Ref<Rigidbody> RiderBody;                       ///< the pelvis; its father has the RiderRagdoll
    Ref<Transform> RiderMassCentre, BikeMassCentre; ///< by their local positions
    Ref<ParticleEmitter> EngineEmitter;             ///< kept off, if there is one
    Ref<AudioClip> RevUpClip, RevLoopClip, RevDownClip;
    ScriptArray<Ref<Transform>> LoopEffectPrefabs; ///< each with an EffectTrigger
    int LoopEffectCount = 10;                      ///< for one somersault
    SCRIPT_FIELDS(DriveWheel, OtherWheel, RiderBody, RiderMassCentre, BikeMassCentre, EngineEmitter, RevUpClip,
                  RevLoopClip, RevDownClip, LoopEffectPrefabs, LoopEffectCount)

    void Start();
    void Update();
    void FixedUpdate();
    void OnCollisionEnter(Collision& collision);

private:
    static inline ControlReader s_Controls; ///< a finger stays down while one bike takes another's place

    static void Share(const BikeControls& controls);
    void Hold(bool isHeld) const;
    void LimitSpin();
    void Drive();
    void PlayEngine();
    void Celebrate() const;

    Ref<Rigidbody> m_Body;
    ScriptArray<Ref<Rigidbody>> m_AllBodies; ///< with those of wheels and rider
    Ref<AudioSource> m_EngineAudio;
    Ref<RiderRagdoll> m_Rider;
    EngineSound m_EngineSound;
    TurnCounter m_Turns;
    Vector3 m_TorqueAxis;
    float m_LostBelow = 0; ///< the height from which the bike can't come back
};
