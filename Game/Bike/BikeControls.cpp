#include "Game/Bike/BikeControls.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"

constexpr float kAreaWidth = 240, kAreaHeight = 480;

Rect ControlReader::GetArea(Area area) {
    const float room = static_cast<float>(Screen::GetWidth()) - kAreaWidth;
    return {area == kLeft ? 0 : area == kRight ? room : room / 2, 0, kAreaWidth, kAreaHeight};
}

BikeControls ControlReader::Read() {
    if (Input::GetTouchCount() == 0) {
        m_Holds = {};
        return {.throttle = Input::GetAxis(GameTexts::kThrottleAxis),
                .lean = Input::GetAxis(GameTexts::kLeanAxis),
                .brake = Input::GetAxis(GameTexts::kBrakeAxis)};
    }
    for (int i = 0; i < Input::GetTouchCount(); ++i) Follow(Input::GetTouch(i));
    const bool areSidesSwapped = GameState::ControlLayout;
    return {.throttle = -m_Holds[areSidesSwapped ? kLeft : kRight].half,
            .lean = m_Holds[areSidesSwapped ? kRight : kLeft].half,
            .brake = m_Holds[kCentre].half < 0 ? 1.0f : 0.0f,
            .zoomOut = m_Holds[kCentre].half > 0};
}

void ControlReader::Follow(const Touch& touch) {
    const bool hasEnded = touch.phase == kTouchEnded || touch.phase == kTouchCancelled;
    for (const Area area : {kLeft, kRight, kCentre}) {
        Hold& hold = m_Holds[area];
        if (touch.phase == kTouchBegan && GetArea(area).Contains(touch.position.x, touch.position.y))
            hold = {touch.fingerID, Mathf::Sign(touch.position.y - kAreaHeight / 2)};
        if (hasEnded && touch.fingerID == hold.finger) hold = {};
    }
}
