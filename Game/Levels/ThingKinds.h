#pragma once

#include "NuvakEngine/ValueTypes.h"

#include <array>
#include <span>
#include <string_view>

using namespace Nuvak;

// Where bodies are that a thing brings, as shares of its scale. A long one counts in several places.
inline constexpr Vector2 kOneBody[] = {{0, 0}};
inline constexpr Vector2 kStackBodies[] = {{-0.36f, 0.17f}, {0, 0.17f},     {0.36f, 0.17f},
                                           {-0.18f, 0.49f}, {0.18f, 0.49f}, {0, 0.81f}};
inline constexpr Vector2 kSpringBodies[] = {{-0.8f, 0}, {0, 0}, {0.8f, 0}};

/// A kind of thing that can be placed in a level.
struct ThingKind {
    std::string_view name;
    std::string_view deed;                      ///< what it does, behind its name in the editor
    bool isAlwaysFixed = false;                 ///< it can't be let go in the editor
    std::span<const Vector2> bodies = kOneBody; ///< see LevelStore::IsCrowded
    int weight = 1;                             ///< GameState::kMostWeight is the most for all things of a level
};

inline constexpr bool kAlwaysFixed = true;

/// Level files store the index, so it never changes. LevelBuilder::Things has the same order.
inline constexpr auto kThingKinds = std::to_array<ThingKind>({
    {"Crate", "can be pushed over, or climbed"},
    {"Plank", "leads up or across"},
    {"Beam", "leads across wider gaps"},
    {"Ramp", "leads up, and never moves", kAlwaysFixed},
    {"Kicker", "throws you high into the air", kAlwaysFixed},
    {"Block", "is too heavy to be pushed far"},
    {"Ball", "rolls ahead of you"},
    {"Log", "rolls away under your wheels"},
    {"Tyre", "bounces"},
    {"Stack", "flies apart, and hurts nobody", kAlwaysFixed, kStackBodies},
    {"Bridge", "hangs between two ends that you pull", kAlwaysFixed},
    {"Seesaw", "tips on its hinge", kAlwaysFixed},
    {"Flap", "swings when it is hit", kAlwaysFixed},
    {"Spring", "throws up what lands on it", kAlwaysFixed, kSpringBodies},
    {"Crusher", "comes down, waits and rises", kAlwaysFixed},
    {"Roller", "spins, and throws off what it grinds", kAlwaysFixed},
    {"Spikes", "puncture a tyre"},
    {"Fire", "makes the rider jump off"},
    {"Mine", "goes off at any touch"},
    {"Dynamite", "goes off under both wheels"},
});

// The scales of the two sizes.
inline constexpr float kSmallThingScale = 50, kLargeThingScale = 100;
inline constexpr float kLargeThingThreshold = 90; ///< above this a scale counts as large
