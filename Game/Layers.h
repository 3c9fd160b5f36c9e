// The layers that scripts know by number. Content/Project.yaml names them and says which collide.
#pragma once

namespace Layers {

inline constexpr int kDefault = 0; ///< also the rider, once he has fallen
inline constexpr int kDebris = 8;
inline constexpr int kBike = 9;
inline constexpr int kGround = 10;
inline constexpr int kThings = 11;  ///< throw the rider off when they hit him hard
inline constexpr int kHazards = 12; ///< throw him off at any touch
inline constexpr int kRider = 13;
inline constexpr int kFittings = 14; ///< moving parts that may reach into the ground, and into each other

} // namespace Layers
