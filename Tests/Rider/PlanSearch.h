// Learns a level as a player does: rides it, and tries something else shortly before the place where it went wrong.
//
// A plan is judged by the same few attempts with unsteady fingers, so one that wins only by luck is not kept. A change
// first has to do better in an attempt that was lost; most don't, and cost that one ride.
#pragma once

#include "Tests/Rider/ProvingGround.h"

struct FoundPlan {
    RidePlan plan;
    int wins = 0, attempts = 0;
};

/// For the level that is open. Ends when all attempts are won, or after about so many rides.
FoundPlan ImprovePlan(ProvingGround& ground, const RidePlan& plan, int rides);
