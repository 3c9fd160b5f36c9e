// Players of the game, who have nothing but the keys. Like people they decide a tenth of a second ahead, and their
// fingers can be early or late by as much.
#pragma once

#include "Runtime/Math/Vector3f.h"
#include "Tests/Rider/RidePlan.h"

#include <deque>
#include <functional>
#include <random>

using namespace Nuvak;

struct BikeState {
    int frame = 0;     ///< of the ride
    float seconds = 0; ///< on its clock
    Vector3f position;
    Vector3f velocity;                        ///< in a second of the game
    float pitch = 0;                          ///< the degrees by which the front is raised
    float spin = 0;                           ///< degrees in a second of the game
    bool isFrontUp = false, isRearUp = false; ///< the wheel touches nothing

    // What the screen shows. See Sight.
    float wayToDanger = kInfinity;
    std::optional<float> landingSlope = {};
};

inline constexpr int kNoKey = 0;
/// One for each hand: throttle or brake, and a lean.
using RideKeys = std::array<int, 2>;

/// Says in each frame which keys he is about to hold.
using Rider = std::function<RideKeys(const BikeState&)>;

/// How the bike is to go on. Without a speed the throttle is held, without a pitch nobody leans.
struct Aim {
    std::optional<float> speed, pitch;
    bool waits = false;
};
/// For the place where the bike is about to be.
Aim FindAim(const RidePlan& plan, const BikeState& bike);
/// `foresight` is the time, in seconds of the game, for which a turn goes on before the keys have an effect.
RideKeys SteerTo(const Aim& aim, const BikeState& bike, float foresight);

/// One who watches the bike, and corrects its speed and pitch.
Rider FollowPlan(RidePlan plan);
/// One who does in each frame what another did, without looking.
Rider RepeatBlindly(std::vector<RideKeys> frames);

/// Between a rider's decisions and the keyboard.
class Hands {
public:
    /// In attempt 0 every key comes on time. In any other each is up to three frames off, in that attempt's own way.
    explicit Hands(int attempt) : m_IsExact(attempt == 0), m_Random(attempt) {}

    /// What is held in this frame.
    RideKeys Step(int frame, const RideKeys& wanted);

private:
    struct Move {
        int frame = 0;
        int key = kNoKey;
    };

    bool m_IsExact;
    std::mt19937 m_Random;
    /// For each hand what it does now, and then what it is about to do.
    std::array<std::deque<Move>, 2> m_Moves = {std::deque<Move>(1), std::deque<Move>(1)};
};
