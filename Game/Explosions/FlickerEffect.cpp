#include "Game/Explosions/FlickerEffect.h"

#include "Runtime/Scripting/ImplementScript.h"

void FlickerEffect::Start() {
    m_Emitter = GetComponent<ParticleEmitter>();
    m_SavedEmit = m_Emitter->GetEmit();
    m_Emitter->SetEmit(false);
    m_OnTime = Time::GetTime() + Random::Range(OnDelayMin, OnDelayMax);
    m_OffTime = Time::GetTime() + Random::Range(OffDelayMin, OffDelayMax);
    if (const Ref<Material> material = Random::GetValue() > 0.5f ? MaterialA : MaterialB)
        GetComponent<Renderer>()->SetMaterial(material);
}

void FlickerEffect::Update() {
    if (Time::GetTime() > m_OffTime)
        m_Emitter->SetEmit(false);
    else if (Time::GetTime() > m_OnTime)
        m_Emitter->SetEmit(m_SavedEmit);
}

IMPLEMENT_SCRIPT(FlickerEffect)
