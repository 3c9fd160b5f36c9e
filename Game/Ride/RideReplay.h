#pragma once

#include "NuvakEngine/NuvakEngine.h"

class ReplayManager;

/// Records every ride, from when it is live until a little after the flag, and shows it again. It gives camera, bike
/// and things their recorders, so no prefab knows of replays. It stands before the ReplayManager on its game object.
class RideReplay : public Script {
public:
    float RollOutTime = 2.5f; ///< real seconds that are recorded behind the flag
    SCRIPT_FIELDS(RollOutTime)

    /// The one of the ride's scene.
    static Ref<RideReplay> Get();

    void Awake();
    void LateUpdate();

    /// Shows the finished ride, until its end, any key or Leave. Then all goes on as if no time had passed; only the
    /// key that starts again does that too.
    void Show() { m_IsAskedFor = true; }
    void Leave() { m_IsAskedFor = false; }
    /// The real seconds of the ride that have been shown.
    float GetShownSeconds() const;
    /// False when the ride was longer than a recording can be.
    bool ReachesFlag() const { return m_ReachesFlag; }

private:
    void FollowRide();
    void BeginRecording();
    void Open();
    void FollowReplay();
    void Close();
    void SuspendBike();
    void ShowBikeForWreck(bool showsBike) const;

    Ref<ReplayManager> m_Manager;
    Ref<GameObject> m_Bike, m_Rider, m_Wreck;
    bool m_IsSceneEquipped = false;
    bool m_IsAskedFor = false;
    bool m_ReachesFlag = false;
    float m_RollOutLeft = 0;
    ScriptArray<Ref<Behaviour>> m_Suspended;
};
