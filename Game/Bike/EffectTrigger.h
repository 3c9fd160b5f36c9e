#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// The fuse of a firework: after a while it starts the particle emitter and the sound beside it.
class EffectTrigger : public Script {
public:
    int SpawnKind = 0; ///< the number by which a replay knows this prefab
    float Delay = 55;  ///< seconds; may be set until the script starts
    SCRIPT_FIELDS(SpawnKind, Delay)

    Coroutine Start();
};
