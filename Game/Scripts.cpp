#include "Game/Scripts.h"

#include "Runtime/Scripting/ScriptClass.h"

// Every script class of the game has a line here. In a function, `class Door` would name a local class.
// clang-format off
using GameScripts = ScriptList<
    class BikeController,
    class BundledFileInstaller,
    class CollisionClassifier,
    class DropShadow,
    class EffectTrigger,
    class ExplosionBillboardPart,
    class ExplosionController,
    class ExplosionEmitterPartA,
    class ExplosionEmitterPartB,
    class ExplosionEmitterPartC,
    class ExplosionForcePart,
    class ExplosionGravityEmitterPart,
    class ExplosionLightPart,
    class ExplosionPart,
    class ExplosionParticleEmitter,
    class ExplosionScatterPart,
    class ExplosionTripleEmitterPart,
    class ExplosionTwinEmitterPart,
    class FacingCamera,
    class FinishTrigger,
    class FlickerEffect,
    class FollowCamera,
    class GameState,
    class GroundBuilder,
    class ImpactSoundPlayer,
    class Landscape,
    class LeanBody,
    class LeanBodyVariant,
    class LeanChild,
    class LevelBuilder,
    class LevelLoader,
    class LevelPoseSetter,
    class LevelRotationSetter,
    class LevelSession,
    class LevelSpecificBody,
    class LimbLimitAdjuster,
    class LocalOffsetFollower,
    class NoiseGroundBuilder,
    class PartPoseAnimator,
    class PartSetup,
    class PauseMenu,
    class PreferencesLoader,
    class RideOverlay,
    class ProceduralMeshBuilder,
    class RandomGroundBuilder,
    class RandomPitchSound,
    class RiderRagdoll,
    class RotatingPart,
    class SurfaceAligner,
    class TextureAssigner,
    class WavingFlag,
    class WheelEffects
>;
// clang-format on

void RegisterGameScripts() { GameScripts::Register(); }
