#include "Tests/Rider/Newcomer.h"

#include <algorithm>

namespace {

constexpr size_t kLateness = 5; ///< frames. His hands, which are up to six frames late, add the rest
constexpr float kNewcomersForesight = 1.5f;
constexpr int kSlipChance = 60; ///< one of so many frames
constexpr int kLongestSlip = 3;

constexpr float kTopple = 40;     ///< the pitch on the rear wheel that frightens him
constexpr float kSteepest = 25;   ///< the pitch that he dares in the air
constexpr float kUntroubled = 40; ///< off that pitch
constexpr float kBrakingWay = 900;
constexpr float kLeastCareful = 40, kMostCareful = 60; ///< speeds

constexpr float kSamePlace = 200;
constexpr float kOnHisBack = 60, kOnHisNose = -50; ///< pitches

class Newcomer {
public:
    Newcomer(Skill skill, int seed, RidePlan knows)
        : m_Skill(skill), m_Knows(std::move(knows)), m_Random(seed),
          m_CarefulSpeed(std::uniform_real_distribution(kLeastCareful, kMostCareful)(m_Random)) {}

    RideKeys operator()(const BikeState& now) {
        m_Seen.push_back(now);
        if (m_Seen.size() > kLateness) m_Seen.pop_front();
        if (m_Random() % kSlipChance == 0) m_SlipEnd = now.frame + static_cast<int>(m_Random() % kLongestSlip) + 1;
        RideKeys keys = SteerTo(Decide(m_Seen.front()), m_Seen.front(), kNewcomersForesight);
        if (now.frame < m_SlipEnd) keys[0] = kNoKey;
        return keys;
    }

private:
    Aim Decide(const BikeState& bike) const {
        Aim aim = FindAim(m_Knows, bike);
        if (m_Skill >= Skill::kBalance && !aim.pitch) aim.pitch = Balance(bike);
        if (m_Skill >= Skill::kCaution && !aim.speed && bike.wayToDanger < kBrakingWay) aim.speed = m_CarefulSpeed;
        return aim;
    }

    static std::optional<float> Balance(const BikeState& bike) {
        if (bike.isFrontUp && bike.isRearUp) {
            const float goal = std::clamp(bike.landingSlope.value_or(0), -kSteepest, kSteepest);
            const float lack = std::remainder(goal - bike.pitch - bike.spin * kNewcomersForesight, 360.0f);
            return std::abs(lack) > kUntroubled ? std::optional(goal) : std::nullopt;
        }
        if (bike.isFrontUp && bike.pitch > kTopple) return 0;
        return std::nullopt;
    }

    Skill m_Skill;
    RidePlan m_Knows;
    std::mt19937 m_Random;
    float m_CarefulSpeed;
    std::deque<BikeState> m_Seen;
    int m_SlipEnd = 0;
};

/// Where he fell, how, and what he has tried since.
class Memory {
public:
    explicit Memory(int seed) : m_Random(seed) {}

    const RidePlan& GetPlan() const { return m_Plan; }

    void Learn(const RideResult& fall) {
        const bool hasHelped = fall.reach > m_Reach + kSamePlace, isBadLuck = fall.reach < m_Reach - kSamePlace;
        m_Reach = std::max(m_Reach, fall.reach);
        if (m_IsTrying && !hasHelped && m_Plan.cues.back().from < fall.reach) m_Plan.cues.pop_back();
        m_IsTrying = !isBadLuck || Pick(2) == 0;
        if (m_IsTrying) m_Plan.cues.push_back(HaveAnIdea(fall));
    }

private:
    Cue HaveAnIdea(const RideResult& fall) {
        const float x = fall.reach;
        if (fall.pitch > kOnHisBack && Pick(2) == 0) return {Cue::kPitch, x - 400, x + 100, 0};
        if (fall.pitch < kOnHisNose && Pick(2) == 0) return {Cue::kPitch, x - 400, x + 100, 20};
        const bool isLow = fall.culprit == "Dynamite" || fall.culprit == "Log";
        switch (isLow ? Pick(3) : Pick(7)) {
        case 0: return {Cue::kPitch, x - 300, x + 50, 25};
        case 1: return {Cue::kWait, x - 500, x - 100, fall.seconds + static_cast<float>(Pick(4)) * 0.5f};
        default: return {Cue::kSpeed, x - 650, x + 250, static_cast<float>(25 + 10 * Pick(5))};
        }
    }
    int Pick(int count) { return static_cast<int>(m_Random() % count); }

    std::mt19937 m_Random;
    RidePlan m_Plan;
    float m_Reach = -kInfinity;
    bool m_IsTrying = false; ///< the last cue is new
};

} // namespace

Rider MakeNewcomer(Skill skill, int seed, RidePlan knows) { return Newcomer(skill, seed, std::move(knows)); }

std::optional<int> LearnLevel(ProvingGround& ground, int seed, int patience) {
    Memory memory(seed);
    for (int attempt = 1; attempt <= patience; ++attempt) {
        const int hands = seed * patience + attempt;
        const RideResult ride = ground.Ride(MakeNewcomer(Skill::kBalance, hands, memory.GetPlan()), hands);
        if (ride.isWon) return attempt;
        memory.Learn(ride);
    }
    return std::nullopt;
}
