// An explosion is one controller and any number of parts on one game object. Each part makes one aspect of it: a layer
// of particles, a light, a push, a blast wave, flying pieces.
#pragma once

#include "Game/Explosions/ExplosionPart.h"
#include "NuvakEngine/Rendering.h"

#include <optional>

/// Adds the usual parts where they are missing, passes its size, colour, duration and detail on to all, and fires them
/// together, as often as it is asked to.
class ExplosionController : public Script {
public:
    /// With these, the parts are as large and last as long as they say themselves.
    static constexpr float kDefaultSize = 30, kDefaultDuration = 3;
    static constexpr ColorRGBAf kDefaultColor = {1, 0.423f, 0, 0.5f};

    float Size = 10;
    ColorRGBAf Color = kDefaultColor; ///< mixed into those of the parts by its own alpha
    bool ExplodeOnStart = true;
    float Duration = kDefaultDuration;
    float Detail = 1;
    float Lifetime = 7; ///< from the last explosion to the end of the game object; 0 for no end

    // For parts that have none of their own. Those left empty are the ones that all explosions share.
    Ref<Material> MaterialA, MaterialB; ///< inner and outer fire
    Ref<Material> MaterialC, MaterialD; ///< two kinds of smoke
    Ref<Material> MaterialE;            ///< flash
    Ref<Material> MaterialF;            ///< sparks
    Ref<Material> MaterialG;            ///< glow
    Ref<Material> MaterialH;            ///< haze, where the device has image effects

    // Which parts it adds.
    bool AutoTripleEmitter = true, AutoGravityEmitter = true, AutoEmitterC = true, AutoTwinEmitter = true;
    bool AutoEmitterB = true, AutoLight = true, AutoForce = true, AutoBillboard = false;

    SCRIPT_FIELDS(Size, Color, ExplodeOnStart, Duration, Detail, Lifetime, MaterialA, MaterialB, MaterialC, MaterialD,
                  MaterialE, MaterialF, MaterialG, MaterialH, AutoTripleEmitter, AutoGravityEmitter, AutoEmitterC,
                  AutoTwinEmitter, AutoEmitterB, AutoLight, AutoForce, AutoBillboard)

    void Explode();
    int GetExplosionCount() const { return m_ExplosionCount; }
    /// Prepares the parts too, the first time.
    void ApplySettings();
    void RestoreDefaults();
    /// Fills the empty ones.
    void CreateMaterials();

    // The ones that all explosions share. H is null without image effects.
    static Ref<Material> CreateMaterialA();
    static Ref<Material> CreateMaterialB();
    static Ref<Material> CreateMaterialC();
    static Ref<Material> CreateMaterialD();
    static Ref<Material> CreateMaterialE();
    static Ref<Material> CreateMaterialF();
    static Ref<Material> CreateMaterialG();
    static Ref<Material> CreateMaterialH();

    void Awake();
    void Start();
    void Update();

private:
    template <class Part> void AddMissingPart(bool isWanted);

    ScriptArray<Ref<ExplosionPart>> m_Parts;
    bool m_ArePartsPrepared = false;
    std::optional<float> m_ExplodeTime;
    int m_ExplosionCount = 0;
};
