#include "Tests/Rider/Sight.h"

#include "Game/Bike/BikeController.h"
#include "Game/GameTexts.h"
#include "Game/Layers.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Game/Objects/Things.h"
#include "Game/Support/GroundHeight.h"

#include <algorithm>

namespace {

/// All other kinds look dangerous.
constexpr auto kHarmless =
    std::to_array<std::string_view>({"Plank", "Beam", "Ramp", "Kicker", "Stack", "Bridge", "Seesaw", "Spring"});
constexpr auto kLaunchers = std::to_array<std::string_view>({"Ramp", "Kicker", "Spring"});
constexpr Vector3 kMiddle = {0, 0.4f, 0}; ///< of a thing, in its own space
constexpr float kJump = 650;              ///< from a launcher to the last thing that one expects to fly over
constexpr float kBehind = 60;             ///< what is so near isn't over yet
constexpr float kReach = 110;             ///< from the bike to what it has hit
constexpr float kMargin = 0.02f;          ///< of the screen's edge, where nothing is noticed
constexpr float kBraking = 8;             ///< what a bike loses of its speed in a second of the game
constexpr float kSightStep = 40, kFlightStep = 0.5f, kLongestFlight = 20;

/// Whether the ground lies between.
bool IsHidden(const Vector3& eye, const Vector3& point) {
    const int steps = static_cast<int>(Distance(eye, point) / kSightStep) + 1;
    for (int i = 1; i < steps; ++i) {
        const Vector3 between = Mathf::Lerp(eye, point, static_cast<float>(i) / static_cast<float>(steps));
        if (between.y < FindGroundHeight(between.x).value_or(-kInfinity)) return true;
    }
    return false;
}

/// Until one stands in front of what is so far ahead, if he brakes as late as he can.
float FindTimeToStop(float way, float speed) { return Mathf::Max(way, 0.0f) / speed + speed / (2 * kBraking); }

} // namespace

Sight::Sight() : m_Camera(Script::GetComponent<Camera>(Script::FindGameObjectWithTag(GameTexts::kMainCameraTag))) {
    std::vector<float> launchers, seesaws;
    for (const Ref<EditableObject>& thing : Things::FindAll()) {
        const std::string kind(kThingKinds[ThingName::Parse(thing->GetName())->kind].name);
        if (std::ranges::count(kLaunchers, kind) > 0) launchers.push_back(thing->GetTransform().GetPosition().x);
        if (kind == "Seesaw") seesaws.push_back(thing->GetTransform().GetPosition().x);
        if (std::ranges::count(kHarmless, kind) > 0) continue;
        const bool isLoose = thing->Dynamic && thing->Body;
        m_Dangers.push_back({.kind = kind,
                             .body = isLoose ? thing->Body : Ref(&thing->GetTransform()),
                             .isJumped = kind == "Log" && !isLoose});
    }
    for (Danger& danger : m_Dangers) {
        const auto isAhead = [x = danger.body->GetPosition().x](float launcher) {
            return launcher < x && x < launcher + kJump;
        };
        danger.isJumped |= (danger.kind != "Flap" && std::ranges::any_of(launchers, isAhead)) ||
                           (danger.kind == "Spikes" && std::ranges::any_of(seesaws, isAhead));
    }
}

void Sight::Look(const Rigidbody& bike) {
    m_WayToDanger = kInfinity;
    for (Danger& danger : m_Dangers) {
        if (!danger.body) continue; // it has exploded
        const Vector3 middle = danger.body->TransformPoint(kMiddle);
        const float way = middle.x - bike.GetPosition().x;
        if (!danger.warning && IsOnScreen(middle))
            danger.warning = FindTimeToStop(way, bike.GetVelocity().Length()) / Time::GetTimeScale();
        if (way > -kBehind && danger.warning && !danger.isJumped) m_WayToDanger = std::min(m_WayToDanger, way);
        if (way > 0 || std::exchange(danger.isMet, true)) continue;
        if (danger.isJumped || Distance(middle, bike.GetPosition()) > kReach) continue; // as what lies below a bridge
        const float warning = danger.warning.value_or(0);
        if (!m_ShortestWarning || warning < m_ShortestWarning->warning)
            m_ShortestWarning = {danger.kind, middle.x, warning};
    }
    m_LandingSlope = BikeController::IsInTheAir() ? FindLandingSlope(bike) : std::nullopt;
}

std::string Sight::FindCulprit(const Rigidbody& bike) const {
    std::string culprit = "the track";
    float nearest = kReach;
    for (const Danger& danger : m_Dangers) {
        if (!danger.body) continue;
        const float distance = Distance(danger.body->TransformPoint(kMiddle), bike.GetPosition());
        if (distance > nearest) continue;
        nearest = distance;
        culprit = danger.kind;
    }
    return culprit;
}

bool Sight::IsOnScreen(const Vector3& point) const {
    const Vector3 place = m_Camera->WorldToViewportPoint(point);
    const auto isInside = [](float share) { return share > kMargin && share < 1 - kMargin; };
    return place.z > 0 && isInside(place.x) && isInside(place.y) &&
           !IsHidden(Script::GetTransform(m_Camera).GetPosition(), point);
}

std::optional<float> Sight::FindLandingSlope(const Rigidbody& bike) const {
    constexpr int kSolid = 1 << Layers::kGround | 1 << Layers::kThings | 1 << Layers::kFittings;
    Vector3 position = bike.GetPosition(), velocity = bike.GetVelocity();
    for (float time = 0; time < kLongestFlight; time += kFlightStep) {
        const Vector3 step = velocity * kFlightStep;
        RaycastHit hit;
        if (Physics::Raycast(position, step, hit, step.Length(), kSolid)) {
            if (!IsOnScreen(hit.point)) return std::nullopt;
            return RadiansToDegrees(std::atan2(-hit.normal.x, hit.normal.y));
        }
        position += step;
        velocity += Physics::GetGravity() * kFlightStep;
    }
    return std::nullopt;
}
