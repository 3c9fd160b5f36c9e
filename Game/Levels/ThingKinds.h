#pragma once

#include <array>
#include <string_view>

/// A kind of thing that can be placed in a level.
struct ThingKind {
    std::string_view name;
    int weight = 1; ///< GameState::HudSetting is the most for all things of a level
};

/// Level files store the index, so it never changes.
inline constexpr auto kThingKinds = std::to_array<ThingKind>({
    {"Crate"},  {"Plank"},  {"Beam"}, {"Ramp"},   {"Kicker"},  {"Block"},  {"Ball"},   {"Log"},  {"Tyre"}, {"Stack"},
    {"Bridge"}, {"Seesaw"}, {"Flap"}, {"Spring"}, {"Crusher"}, {"Roller"}, {"Spikes"}, {"Fire"}, {"Mine"}, {"Dynamite"},
});

// The scales of the two sizes.
inline constexpr float kSmallThingScale = 50, kLargeThingScale = 100;
inline constexpr float kLargeThingThreshold = 90; ///< a file may hold any scale: above this it counts as large
