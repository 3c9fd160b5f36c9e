#include "Tests/Rider/PlanSearch.h"

#include <algorithm>

namespace {

constexpr int kAttempts = 10;
constexpr int kFirstAttempt = 1000; ///< none of those by which the plan is measured afterwards
constexpr float kStart = -2300, kLength = 4600;
constexpr float kWinBonus = 0.3f; ///< in lengths of the level
constexpr float kLeastGain = 0.02f, kGreatestLag = 0.5f;
constexpr float kLookBack = 1200; ///< how long before a fall its cause may lie

float Score(const RideResult& ride) { return ride.isWon ? 1 + kWinBonus : (ride.reach - kStart) / kLength; }

class Search {
public:
    Search(ProvingGround& ground, const RidePlan& plan) : m_Ground(ground), m_Plan(plan) {
        for (int i = 0; i < kAttempts; ++i) m_Results[i] = Ride(plan, i);
    }

    int CountWins() const { return static_cast<int>(std::ranges::count(m_Results, true, &RideResult::isWon)); }
    int CountRides() const { return m_Rides; }
    const RidePlan& GetPlan() const { return m_Plan; }

    void TryAChange() {
        int lost = Pick(kAttempts);
        while (m_Results[lost].isWon) lost = Pick(kAttempts);
        const RidePlan changed = Change(m_Results[lost]);

        auto results = m_Results;
        float gain = 0;
        for (int done = 0; done < kAttempts; ++done) {
            const int i = (lost + done) % kAttempts;
            results[i] = Ride(changed, i);
            gain += Score(results[i]) - Score(m_Results[i]);
            if (gain < (done == 0 ? kLeastGain : -kGreatestLag)) return;
        }
        if (gain < kLeastGain) return;
        m_Plan = changed;
        m_Results = results;
    }

private:
    RideResult Ride(const RidePlan& plan, int attempt) {
        ++m_Rides;
        return m_Ground.Ride(FollowPlan(plan), kFirstAttempt + attempt);
    }

    int Pick(size_t count) { return static_cast<int>(m_Random() % count); }
    float Draw(float least, float most, float step) {
        return step * std::round(std::uniform_real_distribution(least, most)(m_Random) / step);
    }

    RidePlan Change(const RideResult& fall) {
        RidePlan plan = m_Plan;
        std::vector<int> near;
        for (int i = 0; i < std::ssize(plan.cues); ++i)
            if (plan.cues[i].from < fall.reach + 100 && plan.cues[i].to > fall.reach - kLookBack) near.push_back(i);

        const int choice = Pick(10);
        if (near.empty() || choice < 3)
            plan.cues.push_back(InventCue(fall));
        else if (choice < 4)
            plan.cues.erase(plan.cues.begin() + near[Pick(near.size())]);
        else
            Vary(plan.cues[near[Pick(near.size())]]);
        return plan;
    }

    Cue InventCue(const RideResult& fall) {
        const float from = Draw(fall.reach - kLookBack, fall.reach - 100, 10);
        const float to = Draw(from + 150, fall.reach + 300, 10);
        const int choice = Pick(8);
        if (choice == 0) return {Cue::kWait, from, to, Draw(fall.seconds - 1, fall.seconds + 2, 0.1f)};
        if (choice <= 3) return {Cue::kSpeed, from, to, Draw(20, 90, 1)};
        return {Cue::kPitch, from, to, Draw(-35, 45, 5)};
    }

    void Vary(Cue& cue) {
        switch (Pick(4)) {
        case 0: cue.from = std::min(cue.from + Draw(-200, 200, 10), cue.to - 50); break;
        case 1: cue.to = std::max(cue.to + Draw(-200, 200, 10), cue.from + 50); break;
        default: cue.value += cue.kind == Cue::kWait ? Draw(-0.8f, 0.8f, 0.1f) : Draw(-18, 18, 1);
        }
    }

    ProvingGround& m_Ground;
    RidePlan m_Plan;
    std::array<RideResult, kAttempts> m_Results;
    int m_Rides = 0;
    std::mt19937 m_Random{std::random_device()()}; ///< a second search tries other things
};

} // namespace

FoundPlan ImprovePlan(ProvingGround& ground, const RidePlan& plan, int rides) {
    Search search(ground, plan);
    while (search.CountWins() < kAttempts && search.CountRides() < rides) search.TryAChange();
    return {search.GetPlan(), search.CountWins(), kAttempts};
}
