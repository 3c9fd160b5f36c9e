#pragma once

#include "Game/Editor/EditedLevel.h"
#include "Game/Menus/TouchAreas.h"
#include "Game/Support/ShakeDetector.h"

/// Rides the level that is being edited. Between rides a still bike shows where the next one begins: at the start, or
/// in the middle of the view once the player has fetched it there.
class TestRide : public Script {
public:
    Ref<EditedLevel> Level;
    Ref<Transform> StartMarker;
    ScriptArray<Ref<GameObject>> BikePrefabs, PreviewBikePrefabs; ///< by GameState::SelectedBike
    Ref<Texture> TouchAreaImage;
    SCRIPT_FIELDS(Level, StartMarker, BikePrefabs, PreviewBikePrefabs, TouchAreaImage)

    void Start();
    void LateUpdate();

    void Begin();
    /// Everything that the ride has moved or broken is as it was.
    void End();
    /// In "OnGUI", in place of the toolbar.
    void DrawOverlay();

private:
    void Restart();
    void PlaceBike();
    void ShowPreviewBike();
    Vector3 GetStartPosition() const;

    Ref<GameObject> m_PreviewBike, m_Bike;
    Vector3 m_RideStart;
    TouchAreas m_TouchAreas;
    ShakeDetector m_Shake;
};
