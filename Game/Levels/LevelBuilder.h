#pragma once

#include "Game/Levels/GroundBuilder.h"
#include "Runtime/Audio/AudioClip.h"

/// What the content has for a kind of thing.
struct ThingAssets {
    Ref<GameObject> Prefab;
    Ref<Texture> Icon;
    SCRIPT_FIELDS(Prefab, Icon)
};

/// Builds the landscape of a theme around the outline in GameState::GroundPoints, with its start and its finish. It
/// also holds what others need of a theme, and the things that the editor places. A theme is an index into its arrays.
class LevelBuilder : public Script {
public:
    /// Building it only clears the ground.
    static constexpr int kNoTheme = 1000;

    Ref<GameObject> StartPiecePrefab, EndPiecePrefab;
    // One for each theme.
    ScriptArray<Ref<GroundBuilder>> GroundBuilders;
    ScriptArray<Ref<Material>> Skyboxes;
    ScriptArray<Ref<AudioClip>> ThemeSounds; ///< of a knock on its ground
    ScriptArray<Ref<Material>> ThemeMaterials;
    ScriptArray<Ref<GameObject>> ScatterPrefabs;
    ScriptArray<ThingAssets> Things; ///< in the order of kThingKinds
    SCRIPT_FIELDS(StartPiecePrefab, EndPiecePrefab, GroundBuilders, Skyboxes, ThemeSounds, ThemeMaterials,
                  ScatterPrefabs, Things)

    /// The one of the scene.
    static Ref<LevelBuilder> Get();

    /// The start and end markers must stand at the outline's ends.
    void BuildLevel(int theme);
    /// Takes away all that was built, and shows the markers again.
    void RemoveLevel();
    /// Builds the current theme's ground and sky again, and nothing else.
    void ApplySkybox();
    void BuildGround() { ApplySkybox(); }

    int GetCurrentIndex() const { return m_CurrentTheme; }
    const Ref<Material>& GetCurrentMaterial() const { return ThemeMaterials[m_CurrentTheme]; }
    const Ref<AudioClip>& GetCurrentAudioItem() const { return ThemeSounds[m_CurrentTheme]; }
    /// Gives the current material to all in and below an object that has the material of any theme.
    void ApplyCurrentMaterial(GameObject& object) const;

private:
    void PlacePieces();
    void ScatterScenery() const;

    int m_CurrentTheme = 0;
    Ref<GameObject> m_StartPiece, m_EndPiece;
};
