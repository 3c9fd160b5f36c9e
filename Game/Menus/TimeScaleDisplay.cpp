#include "Game/Menus/TimeScaleDisplay.h"

#include "Runtime/GUI/GUIText.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Runtime/Utilities/Text.h"

void TimeScaleDisplay::Update() {
    m_TimeLeft -= Time::GetDeltaTime();
    m_Accumulated += Time::GetTimeScale() / Time::GetDeltaTime();
    m_FrameCount = Convert::CheckedSum(m_FrameCount, 1);
    if (m_TimeLeft > 0) return;

    GetComponent<GUIText>()->SetText(FormatString("%.0f", m_Accumulated / m_FrameCount));
    m_TimeLeft = UpdateInterval;
    m_Accumulated = 0;
    m_FrameCount = 0;
}

IMPLEMENT_SCRIPT(TimeScaleDisplay)
