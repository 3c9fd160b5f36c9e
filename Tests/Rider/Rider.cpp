#include "Tests/Rider/Rider.h"

#include "Platform/KeyCodes.h"

namespace {

constexpr int kReactionFrames = 3;
constexpr float kReactionTime = 0.6f;                      ///< the same in seconds of the game
constexpr float kSpinForesight = 1.3f;                     ///< a turn goes on for a while after its key
constexpr float kPitchTolerance = 10, kSpeedTolerance = 8; ///< what isn't worth correcting

int ChooseDrive(const Aim& aim, float speed) {
    if (aim.waits) return kKeySpace;
    if (!aim.speed || speed < *aim.speed) return kKeyUp;
    return speed > *aim.speed + kSpeedTolerance ? kKeySpace : kNoKey;
}

int ChooseLean(const Aim& aim, float pitch) {
    if (!aim.pitch) return kNoKey;
    const float lack = std::remainder(*aim.pitch - pitch, 360.0f);
    return lack > kPitchTolerance ? kKeyLeft : lack < -kPitchTolerance ? kKeyRight : kNoKey;
}

} // namespace

Aim FindAim(const RidePlan& plan, const BikeState& bike) {
    const float x = bike.position.x + bike.velocity.x * kReactionTime;
    return {.speed = plan.Find(Cue::kSpeed, x),
            .pitch = plan.Find(Cue::kPitch, x),
            .waits = bike.seconds < plan.Find(Cue::kWait, x).value_or(0)};
}

RideKeys SteerTo(const Aim& aim, const BikeState& bike, float foresight) {
    return {ChooseDrive(aim, bike.velocity.x), ChooseLean(aim, bike.pitch + bike.spin * foresight)};
}

Rider FollowPlan(RidePlan plan) {
    return
        [plan = std::move(plan)](const BikeState& bike) { return SteerTo(FindAim(plan, bike), bike, kSpinForesight); };
}

Rider RepeatBlindly(std::vector<RideKeys> frames) {
    return [frames = std::move(frames)](const BikeState& bike) {
        return bike.frame < std::ssize(frames) ? frames[bike.frame] : RideKeys{kKeyUp, kNoKey};
    };
}

RideKeys Hands::Step(int frame, const RideKeys& wanted) {
    RideKeys held;
    for (size_t hand = 0; hand < held.size(); ++hand) {
        std::deque<Move>& moves = m_Moves[hand];
        if (wanted[hand] != moves.back().key) {
            const int delay = m_IsExact ? kReactionFrames : static_cast<int>(m_Random() % (2 * kReactionFrames + 1));
            moves.push_back({frame + delay, wanted[hand]});
        }
        while (moves.size() > 1 && moves[1].frame <= frame) moves.pop_front();
        held[hand] = moves.front().key;
    }
    return held;
}
