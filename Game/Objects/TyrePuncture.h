#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

namespace Nuvak {
class AudioClip;
}

/// A tyre that meets it is flat for the rest of the ride: smaller, and hard to turn.
class TyrePuncture : public Script {
public:
    Ref<AudioClip> PunctureClip;
    Ref<GameObject> PuffPrefab; ///< the air that escapes
    SCRIPT_FIELDS(PunctureClip, PuffPrefab)

    void OnCollisionEnter(Collision& collision);

private:
    void LetAirOut(Rigidbody& wheel, float angularDrag) const;
};
