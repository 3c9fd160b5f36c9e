#pragma once

#include "Game/Levels/ThingKinds.h"
#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

namespace Nuvak {
class ParticleEmitter;
}

/// A trigger that burns, to be seen and heard, during a ride. A rider who gets into it cries out, and then jumps off.
class EffectZone : public Script {
public:
    ScriptArray<Ref<ParticleEmitter>> Emitters;
    SCRIPT_FIELDS(Emitters)

    void Update();
    void OnTriggerEnter(Collider& other);

private:
    Coroutine SendMessagesRoutine(Ref<GameObject> pelvis);

    bool m_Playing = true;
    float m_FittedScale = kSmallThingScale; ///< what the emitters' particles are made for
};
