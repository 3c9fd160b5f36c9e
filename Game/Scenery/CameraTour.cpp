#include "Game/Scenery/CameraTour.h"

#include "Runtime/Scripting/ImplementScript.h"

void CameraTour::Start() { m_Home = m_Lead = GetTransform().GetPosition(); }

void CameraTour::LateUpdate() {
    m_IdleTime += Time::GetDeltaTime();
    const std::optional<Vector3> point = FindPointAt(Mathf::Max(m_IdleTime - RestTime, 0) * Speed);
    if (!point || Input::GetTouchCount() > 0) m_IdleTime = 0;

    // Trailing twice over, it sets off as gently as it stops.
    const float share = 1 - std::exp(-2 * Time::GetDeltaTime() / Lag);
    m_Lead = Mathf::Lerp(m_Lead, point.value_or(m_Home), share);
    GetTransform().SetPosition(Mathf::Lerp(GetTransform().GetPosition(), m_Lead, share));
}

std::optional<Vector3> CameraTour::FindPointAt(float distance) const {
    Vector3 from = m_Home;
    for (int i = 0; i <= Path.GetLength(); ++i) {
        const Vector3 to = i < Path.GetLength() ? Path[i] : m_Home;
        const float length = Distance(from, to);
        if (distance < length) return Mathf::Lerp(from, to, distance / length);
        distance -= length;
        from = to;
    }
    return std::nullopt;
}

IMPLEMENT_SCRIPT(CameraTour)
