#pragma once

#include "NuvakEngine/NuvakEngine.h"

namespace Nuvak {
class AudioClip;
}

/// On the finish: ends the ride when the bike gets there, at any height, with its rider on it.
class FinishTrigger : public Script {
public:
    Ref<AudioClip> FinishClip;
    Ref<GameObject> Fireworks; ///< a copy goes off beyond the finish, and removes itself
    SCRIPT_FIELDS(FinishClip, Fireworks)

    void Update();

private:
    Ref<GameObject> m_Bike;
};
