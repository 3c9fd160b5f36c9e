#include "Game/Scripts.h"

#include "Runtime/Scripting/ScriptClass.h"

// Every script class of the game has a line here. In a function, `class Door` would name a local class.
// clang-format off
using GameScripts = ScriptList<
    class BundledFileInstaller,
    class DropShadow,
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
    class FlickerEffect,
    class GameState,
    class GroundBuilder,
    class Landscape,
    class LevelBuilder,
    class LevelLoader,
    class LevelSession,
    class LevelSpecificBody,
    class NoiseGroundBuilder,
    class PreferencesLoader,
    class ProceduralMeshBuilder,
    class RandomGroundBuilder,
    class WavingFlag
>;
// clang-format on

void RegisterGameScripts() { GameScripts::Register(); }
