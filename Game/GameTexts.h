// The names that scripts share with each other, with the content and with the player's files, each called after its
// role. Captions that only one screen shows stand in its script.
#pragma once

#include "NuvakEngine/ContentName.h"

namespace GameTexts {

// Scenes
CONTENT_NAME(kScene, kLoaderScene, "Loader");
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
CONTENT_NAME(kObject, kBike, "Bike");
CONTENT_NAME(kObject, kWreck, "Wreck");
CONTENT_NAME(kObject, kFallenRider, "Rider"); ///< a child of the bike until he falls
CONTENT_NAME(kObject, kFrontWheel, "Front wheel");
CONTENT_NAME(kObject, kRearWheel, "Rear wheel");
CONTENT_NAME(kObject, kPelvis, "Pelvis"); ///< what the camera follows
CONTENT_NAME(kObject, kHead, "Head");
CONTENT_NAME(kObject, kHand, "Hand");
CONTENT_NAME(kObject, kFoot, "Foot");
inline constexpr std::string_view kRiderVoicePath = "Pelvis/Voice";
inline constexpr std::string_view kRidingPoses[] = {"Attack", "Cruise"}; ///< animation states, by the bike
inline constexpr char kDustColour[] = "_TintColor";

// Marks are pieces of names.
constexpr bool HasMark(std::string_view name, std::string_view mark) { return name.find(mark) != name.npos; }
inline constexpr std::string_view kArmMark = "arm", kLegMark = "leg", kRearMark = "Rear";
inline constexpr std::string_view kHarmlessMark = "Soft"; ///< of the father of a body that never throws the rider off

// Axes and keys
inline constexpr std::string_view kThrottleAxis = "Throttle", kLeanAxis = "Lean", kBrakeAxis = "Brake";
inline constexpr std::string_view kZoomKey = "z";

// Things on the track
CONTENT_NAME(kTag, kThingTag, "Thing");       ///< of what a level keeps: not of a bridge's far end
CONTENT_NAME(kObject, kOverlayPiece, "Glow"); ///< a piece that shines by itself
inline constexpr char kCryOutMessage[] = "PlayOnce", kJumpOffMessage[] = "Eject";

// Explosions and replays
CONTENT_NAME(kResource, kInnerFireMaterial, "Explosion/InnerFire");
CONTENT_NAME(kResource, kOuterFireMaterial, "Explosion/OuterFire");
CONTENT_NAME(kResource, kBillowsMaterial, "Explosion/Billows");
CONTENT_NAME(kResource, kPuffsMaterial, "Explosion/Puffs");
CONTENT_NAME(kResource, kFlashMaterial, "Explosion/Flash");
CONTENT_NAME(kResource, kSparksMaterial, "Explosion/Sparks");
CONTENT_NAME(kResource, kGlowMaterial, "Explosion/Glow");
CONTENT_NAME(kResource, kHazeMaterial, "Explosion/Haze");
inline constexpr char kWheelNameFragment[] = "wheel";

// The editor
inline constexpr std::string_view kZoomInKey = "x", kFetchBikeKey = "b", kWheelAxis = "Mouse ScrollWheel";

// The menu
inline constexpr char kDownloadKey[] = "r";

// The ride
CONTENT_NAME(kObject, kSession, "Session");
inline constexpr char kRespawnKey[] = "r";

inline constexpr int kLastLine = __LINE__;

} // namespace GameTexts
