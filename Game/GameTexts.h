// The names that scripts share with each other, with the content and with the player's files, each called after its
// role. Captions that only one screen shows stand in its script.
#pragma once

#include "Game/ContentName.h"

namespace GameTexts {

// Scenes
CONTENT_NAME(kScene, kRideScene, "Ride");
CONTENT_NAME(kScene, kMenuScene, "Menu");
CONTENT_NAME(kScene, kEditorScene, "Editor");
CONTENT_NAME(kScene, kAboutScene, "About");

// Cameras
CONTENT_NAME(kTag, kMainCameraTag, "MainCamera");

// The landscape
CONTENT_NAME(kObject, kLevelBuilder, "Level builder");
CONTENT_NAME(kObject, kStartMarker, "Start marker");
CONTENT_NAME(kObject, kEndMarker, "End marker");
CONTENT_NAME(kTag, kScatterTag, "Scatter");
inline constexpr char kNoiseTextureProperty[] = "_Noise", kMaskTextureProperty[] = "_Mask"; ///< of the ground's shader

// The bike and its rider

// Axes and keys

// Things on the track

// Explosions and replays
CONTENT_NAME(kResource, kInnerFireMaterial, "Explosion/InnerFire");
CONTENT_NAME(kResource, kOuterFireMaterial, "Explosion/OuterFire");
CONTENT_NAME(kResource, kBillowsMaterial, "Explosion/Billows");
CONTENT_NAME(kResource, kPuffsMaterial, "Explosion/Puffs");
CONTENT_NAME(kResource, kFlashMaterial, "Explosion/Flash");
CONTENT_NAME(kResource, kSparksMaterial, "Explosion/Sparks");
CONTENT_NAME(kResource, kGlowMaterial, "Explosion/Glow");
CONTENT_NAME(kResource, kHazeMaterial, "Explosion/Haze");
inline constexpr char kWheelNameFragment[] = "Wheel";

// The editor

// The menu

// The ride
CONTENT_NAME(kObject, kSession, "Session");
inline constexpr char kRespawnKey[] = "r";

inline constexpr int kLastLine = __LINE__;

} // namespace GameTexts
