#pragma once

#include "Game/Levels/LevelBuilder.h"
#include "Game/Levels/LevelStore.h"
#include "Game/Objects/MergedMeshes.h"
#include "Game/Support/ShakeDetector.h"

class EditableObject;

/// Runs the chosen level in the ride's scene: reads and builds it, puts a bike at the start, and another one after a
/// crash or when the player asks for it.
class LevelSession : public Script {
public:
    Ref<Transform> StartMarker, EndMarker;
    ScriptArray<Ref<GameObject>> BikePrefabs; ///< by GameState::SelectedBike
    Ref<Light> LightObject;                   ///< is off under GameState::PlainLight
    Ref<Light> ShadowLightObject;             ///< casts no shadows then
    float RespawnDelay = 1.5f;                ///< real seconds from a crash to the next bike
    SCRIPT_FIELDS(StartMarker, EndMarker, BikePrefabs, LightObject, ShadowLightObject, RespawnDelay)

    /// The one of the scene.
    static Ref<LevelSession> Get();

    void Start();
    void Update();

    /// A shared level that isn't stored yet is built once it has come.
    bool IsDownloading() const;

    /// Ends the ride, however it stands, and begins another.
    void Respawn();
    /// Leaves an empty scene.
    void ResetLevel();

    // The record time that the level's file holds.
    float GetRecordValue() const { return m_Store.RecordValue; }
    bool IsNewRecord(float seconds) const { return seconds < m_Store.RecordValue; }
    bool SaveRecord(float seconds);

private:
    void LoadLevel();
    void OpenLevel(LevelReading reading, const LevelStore& level);
    void BuildLevel();
    void PlaceThings();
    void MergeMeshes(const ScriptArray<Ref<EditableObject>>& fixedThings);
    void PlaceBike(float secondsUntilRunning);
    Coroutine ReleaseBike(float seconds);
    void RemoveBike();
    bool HasLainLongEnough();

    LevelStore m_Store;
    MergedMeshes m_MergedMeshes;
    Ref<GameObject> m_CurrentBike;
    bool m_LevelBuilt = false;
    bool m_IsFetched = false; ///< the level comes from the server
    std::optional<float> m_CrashTime;
    std::optional<float> m_LateFallTime; ///< when he last fell, once a usual crash is over
    ShakeDetector m_Shake;
};
