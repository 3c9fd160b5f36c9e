// What a player has learnt about a level: where to go slowly, where to hold the front up or down, and where to wait.
// Everywhere else he holds the throttle. Plans are kept in Plans/, a file for each level and a line for each cue:
//
//     Scrambler speed -400 250 45      from x = -400 to 250, no faster than 45
//     Scrambler pitch 600 1100 -20     the front 20 degrees down
//     Cruiser wait 1200 1500 9.5       on the brake until the clock shows 9.5
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

inline constexpr std::array<std::string_view, 2> kBikeNames = {"Scrambler", "Cruiser"};

struct Cue {
    enum Kind { kSpeed, kPitch, kWait };

    Kind kind = kSpeed;
    float from = 0, to = 0;
    float value = 0;
};

struct RidePlan {
    std::vector<Cue> cues;

    /// Of two cues for one place the later counts.
    std::optional<float> Find(Cue::Kind kind, float x) const;
};

/// One for each bike.
using LevelPlans = std::array<RidePlan, kBikeNames.size()>;

/// A level without a file is ridden on the throttle alone. Throws std::runtime_error for a line that is no cue.
LevelPlans ReadPlans(const std::string& level);
void WritePlans(const std::string& level, const LevelPlans& plans);
