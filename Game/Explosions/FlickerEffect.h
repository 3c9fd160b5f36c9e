#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Particles.h"
#include "NuvakEngine/Rendering.h"

/// Holds back the emitter beside it for a random time, and ends it for good after another. Both count from the start.
class FlickerEffect : public Script {
public:
    Ref<Material> MaterialA, MaterialB; ///< the renderer gets one of them, or keeps its own for an empty one
    float OnDelayMin = 0, OnDelayMax = 0;
    float OffDelayMin = 10, OffDelayMax = 10;
    SCRIPT_FIELDS(MaterialA, MaterialB, OnDelayMin, OnDelayMax, OffDelayMin, OffDelayMax)

    void Start();
    void Update();

private:
    Ref<ParticleEmitter> m_Emitter;
    bool m_SavedEmit = false;
    float m_OnTime = 0, m_OffTime = 0;
};
