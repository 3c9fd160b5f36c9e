#include "Game/Menus/RideAdvice.h"

#include "Game/Bike/BikeController.h"
#include "Game/GameState.h"
#include "Game/GameTexts.h"

constexpr float kHeadway = 50;     ///< a bike's length
constexpr float kRunUp = 250;      ///< at most, to get over something
constexpr float kPatience = 5;     ///< real seconds: more than the wait for a crusher
constexpr float kLongestRun = 500; ///< behind the start. Further back the land falls away, and that ends the ride

void RideAdvice::Update() {
    if (!GameState::IsRideLive() || GameState::Crashed || GameState::Finished) {
        *this = {};
        return;
    }
    if (!m_Bike) m_Bike = Script::Find(GameTexts::kBike);
    const float x = Script::GetTransform(m_Bike).GetPosition().x;
    m_IsBehindStart = x < GameState::GroundPoints[0].x - kLongestRun;
    m_HasSetOff |= BikeController::GetThrottle() != 0;
    if (m_HasSetOff) m_SecondsWithoutHeadway += Time::GetDeltaTime() / Time::GetTimeScale();
    m_Mark = Mathf::Min(m_Mark, x + kRunUp); // whoever has been thrown further back rides on from there
    if (x < m_Mark + kHeadway) return;
    m_Mark = x;
    m_SecondsWithoutHeadway = 0;
}

std::string_view RideAdvice::GetText() const {
    if (!m_Bike) return {};
    if (BikeController::SphereTyreFlat || BikeController::CapsuleTyreFlat) return "Flat tyre! Press R to start again";
    if (m_IsBehindStart) return "Wrong way! The flag is to the right";
    if (m_SecondsWithoutHeadway > kPatience) return "Stuck? Press R to start again";
    return {};
}
