#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

namespace Nuvak {
class AudioClip;
}

/// On a body of a thing: it knocks when it is hit.
class NamedPartHandler : public Script {
public:
    Ref<AudioClip> HitClip; ///< without one it sounds like the landscape's ground
    bool Pusher = false;    ///< while it spins, it throws off the things and riders that it has ground for long
    SCRIPT_FIELDS(HitClip, Pusher)

    void Start();
    void Update();
    void OnCollisionEnter(Collision& collision);
    void OnCollisionStay(Collision& collision);

private:
    bool IsGrinding(const Collision& collision) const;

    std::optional<float> m_ContactStart;
};
