#include "Game/Explosions/ExplosionLightPart.h"

#include "Runtime/Scripting/ImplementScript.h"

void ExplosionLightPart::Prepare() {
    m_Light = AddComponent<Light>(CreateChild("Light"));
    m_Light->SetType(kLightPoint);
    m_Light->SetEnabled(false);
}

void ExplosionLightPart::Explode() {
    constexpr float kRange = 50; // times the size
    if (!HasEnoughDetail()) return;
    if (s_LatestFlash) s_LatestFlash->SetEnabled(false);
    s_LatestFlash = m_Light;
    m_Light->SetColor(Color);
    m_Light->SetRange(Size * kRange);
    m_Light->SetIntensity(Intensity);
    m_Light->SetEnabled(true);
    m_TimeLeft = m_FadeTime = Duration * TimeScale;
}

void ExplosionLightPart::Update() {
    if (!m_Light || !m_Light->GetEnabled()) return;
    m_TimeLeft -= Time::GetDeltaTime();
    if (m_TimeLeft > 0)
        m_Light->SetIntensity(Intensity * m_TimeLeft / m_FadeTime);
    else
        m_Light->SetEnabled(false);
}

void ExplosionLightPart::RestoreDefaults() {
    Color = DefaultColor;
    Intensity = DefaultIntensity;
}

IMPLEMENT_SCRIPT(ExplosionLightPart)
