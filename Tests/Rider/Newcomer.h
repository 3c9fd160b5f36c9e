// Riders who don't know the way. They steer by what they see and feel, a quarter of a second late, with keys that are
// fully on or off, and no two of their rides are alike. Cruder than people, they tell whether a level is easier or
// harder than another, and whether it pays to steer.
#pragma once

#include "Tests/Rider/ProvingGround.h"

/// Each does what the one before does, and more.
enum class Skill {
    kThrottle, ///< holds it
    kBalance,  ///< levels the bike in the air, and brings the front down before it falls on him
    kCaution,  ///< slows down for what looks dangerous
};

/// What he `knows` of some places goes before what he sees there.
Rider MakeNewcomer(Skill skill, int seed, RidePlan knows = {});

/// Begins with kBalance alone. After each fall he tries something else shortly before that place, and keeps what has
/// brought him further. Gives the number of tries that he needed; nothing when he hasn't made it in `patience` tries.
std::optional<int> LearnLevel(ProvingGround& ground, int seed, int patience);
