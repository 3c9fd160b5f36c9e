#include "Tests/PlayerFixture.h"

#include "Runtime/Engine/PlayerLoop.h"
#include "Tests/OffscreenWindow.h"

PlayerFixture::PlayerFixture() { UseOffscreenDriver(); }

void PlayerFixture::StartPlayer(std::string_view content) { StartPlayer(m_Data.emplace(content)); }

void PlayerFixture::StartPlayer(const DataFolder& data) {
    m_Clock.emplace(); // a later hour would round differently
    m_Player = Player::Start(data.GetPath());
    KeepDriverMapped();
}

bool PlayerFixture::RunFrames(int count) {
    for (int i = 0; i < count; ++i) {
        if (!m_Player->RunFrame()) return false;
        if (m_Clock) m_Clock->Advance(1.0 / GetEffectiveTargetFrameRate());
    }
    return true;
}

void PlayerFixture::Touch(TouchPhase phase, float x, float y, int finger) {
    const auto scale = static_cast<float>(GetScreenManager().GetScale());
    Send(TouchEvent{.touch = finger, .phase = phase, .position = Vector2f{x, y} * scale});
}

void PlayerFixture::Click(Vector2f pixel) {
    Touch(kTouchBegan, pixel.x, pixel.y);
    RunFrames();
    Touch(kTouchEnded, pixel.x, pixel.y);
    RunFrames(2);
}

uint32_t PlayerFixture::GetPixel(int x, int y) const { return ReadPixel(x, m_Player->GetWindow().GetHeight() - 1 - y); }

GameObject* PlayerFixture::FindGameObject(std::string_view name) {
    const Transform* transform = FindTransformByAbsolutePath(name);
    return transform ? transform->GetGameObject() : nullptr;
}
