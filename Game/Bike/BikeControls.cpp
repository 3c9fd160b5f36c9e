#include "Game/Bike/BikeControls.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"

constexpr float kAreaWidth = 240, kAreaHeight = 480;

/// Since before this frame.
static bool IsStillDown(int finger) {
    for (int i = 0; i < Input::GetTouchCount(); ++i)
        if (const Touch touch = Input::GetTouch(i); touch.fingerID == finger)
            return touch.phase != kTouchBegan && !IsEnd(touch.phase);
    return false;
}

Rect ControlReader::GetArea(Area area) {
    const float room = static_cast<float>(Screen::GetWidth()) - kAreaWidth;
    return {area == kLeft ? 0 : area == kRight ? room : room / 2, 0, kAreaWidth, kAreaHeight};
}

BikeControls ControlReader::Read() {
    FollowFingers();
    if (Input::GetTouchCount() == 0)
        return {.throttle = Input::GetAxis(GameTexts::kThrottleAxis),
                .lean = Input::GetAxis(GameTexts::kLeanAxis),
                .brake = Input::GetAxis(GameTexts::kBrakeAxis)};
    const bool areSidesSwapped = GameState::TouchAreasSwapped;
    return {.throttle = -GetHalf(areSidesSwapped ? kLeft : kRight),
            .lean = GetHalf(areSidesSwapped ? kRight : kLeft),
            .brake = GetHalf(kCentre) < 0 ? 1.0f : 0.0f,
            .zoomOut = GetHalf(kCentre) > 0};
}

/// One that is first seen while it already rests or moves has come down before there was a bike: it begins where it is.
void ControlReader::FollowFingers() {
    std::erase_if(m_Holds, [](const Hold& hold) { return !IsStillDown(hold.finger); });
    for (int i = 0; i < Input::GetTouchCount(); ++i) {
        const Touch touch = Input::GetTouch(i);
        if (!IsEnd(touch.phase) && std::ranges::count(m_Holds, touch.fingerID, &Hold::finger) == 0)
            m_Holds.push_back(Begin(touch));
    }
}

ControlReader::Hold ControlReader::Begin(const Touch& touch) {
    int area = kLeft;
    while (area < kAreaCount && !GetArea(Area(area)).Contains(touch.position.x, touch.position.y)) ++area;
    return {touch.fingerID, Area(area), Mathf::Sign(touch.position.y - kAreaHeight / 2)};
}

/// Of the first finger on it.
float ControlReader::GetHalf(Area area) const {
    const auto hold = std::ranges::find(m_Holds, area, &Hold::area);
    return hold == m_Holds.end() ? 0 : hold->half;
}
