#include "Game/GameTexts.h"
#include "Game/Levels/ThingKinds.h"
#include "NuvakEngine/Game.h"
#include "Runtime/Scripting/ScriptClass.h"

// Every script class of the game has a line here, by name. In a function, `class Door` would name a local class.
// clang-format off
using GameScripts = Nuvak::ScriptList<
    class AdBannerController,
    class AdEventReceiver,
    class AnimatedCharacter,           // a bird in the menu
    class BikeController,
    class BikeSelectionControl,        // a bike on the menu's turntable
    class BoxSizingTool,               // the box around several selected things
    class BundledFileInstaller,
    class ChainBuilder,                // the planks of a bridge
    class CollisionClassifier,         // what throws the rider off
    class DrawingTool,                 // the pencil for the ground
    class DropShadow,
    class EditableObject,              // every thing on the track
    class EditedLevel,
    class EditorCamera,
    class EffectTrigger,               // the fuse of a firework
    class EffectZone,                  // the fire
    class ExplosionBillboardPart,
    class ExplosionController,
    class ExplosionEmitterPartA,       // smoke that drifts
    class ExplosionEmitterPartB,       // the glow
    class ExplosionEmitterPartC,       // the flash
    class ExplosionForcePart,
    class ExplosionGravityEmitterPart, // sparks
    class ExplosionLightPart,
    class ExplosionPart,
    class ExplosionParticleEmitter,
    class ExplosionScatterPart,
    class ExplosionTripleEmitterPart,  // the fireball
    class ExplosionTwinEmitterPart,    // smoke that hangs
    class ExplosiveObject,             // the dynamite
    class FacingCamera,
    class FinishTrigger,
    class FlickerEffect,
    class FollowCamera,
    class GameHud,                     // the editor
    class GameState,                   // what the scripts know of each other
    class GroundBuilder,
    class ImpactSoundPlayer,           // the engine's start and idling, the thud of a landing
    class JointedPart,                 // the seesaw's plank
    class JointedPartSound,            // the roller's drum
    class Landscape,
    class LeanBody,                    // how each body of bike and rider leans
    class LeanBodyVariant,             // the rider's chest
    class LeanChild,                   // the rider's lower legs
    class LevelBuilder,
    class LevelLoader,
    class LevelPoseSetter,             // the tyre, on its wheel
    class LevelRotationSetter,         // the swingarm and the dampers
    class LevelSelection,
    class LevelSession,                // the ride
    class LevelSpecificBody,
    class LimbLimitAdjuster,           // the rider's head, which looks back
    class LinearLimitJointForce,       // the spring's pad
    class LinearLimitJointSound,       // the crusher's weight
    class LinkButtons,                 // the menu's page about the game
    class LocalOffsetFollower,         // the legs of the fork
    class MainMenu,
    class MenuScenery,
    class MenuStage,
    class MobclixBannerController,
    class MusicManager,
    class NamedPartHandler,            // the knock of a thing that is hit
    class NoiseGroundBuilder,          // the mountain
    class OnlineSelection,
    class PartPoseAnimator,            // the rider's steady hands
    class PartSetup,                   // the rider's lower arms
    class PauseMenu,                   // the bar along the top of every scene
    class PointerVisibility,
    class PreferencesLoader,
    class ProceduralMeshBuilder,       // the volcano
    class ProximityExploder,           // the mine
    class RandomGroundBuilder,         // the desert
    class RandomPitchOneShot,          // boards that creak under a wheel
    class RandomPitchSound,            // the rider's voice
    class RemoteContentDownloader,     // the billboards
    class ReplayAudioController,
    class ReplayAudioSource,
    class ReplayEmitter,
    class ReplayExplosion,
    class ReplayManager,
    class ReplayOneShotSound,
    class ReplayRenderer,
    class ReplaySpawner,
    class ReplayTransform,
    class ResettableBody,
    class RideOverlay,
    class RideReplay,
    class RiderRagdoll,
    class RollingSound,
    class RotatingPart,                // the bulge of a flat tyre
    class RotationSmoother,            // the menu's turntable
    class ScaledJointAnchor,           // the flap
    class SharedTextureAssigner,
    class StaticTextHolder,            // the editor's help
    class SurfaceAligner,              // the front wheel
    class TestRide,
    class TextureAssigner,             // the bike's paint
    class ThingPicker,
    class TimeScaleDisplay,
    class TouchButtonObject,           // the start and end markers in the editor
    class TyrePuncture,
    class WavingFlag,
    class WebRequestHelper,
    class WheelEffects,                // the rear wheel
    class YieldingPiece                // the crates of a stack
>;
// clang-format on

void RegisterGameScripts() { GameScripts::Register(); }

std::vector<Nuvak::ContentName> GetContentNames() {
    std::vector<Nuvak::ContentName> names = GameTexts::ListContentNames<GameTexts::kLastLine>();
    // A kind of thing that is missing here lacks its row in Content/Prefabs/World.yaml.
    for (const ThingKind& kind : kThingKinds) names.push_back({Nuvak::ContentName::kObject, kind.name});
    return names;
}
