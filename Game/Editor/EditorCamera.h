#pragma once

#include "Game/Bike/FollowCamera.h"

/// The editor's view. One finger or the arrows move it, two fingers or the wheel bring it nearer, and the nearer it is
/// the further it may move. During a test ride it leaves the camera to the FollowCamera beside it, and comes back to
/// where it was.
class EditorCamera : public Script {
public:
    /// A handle, a thing or the palette has the touch.
    static inline bool TouchTaken = false;
    SCRIPT_STATICS(TouchTaken)

    void Start();
    void Update();

    /// From where the whole level is seen: further away in a narrow window.
    static Vector3 GetOverviewPosition();
    static void ShowWholeLevel();
    /// Glides towards a point until things there are well seen, or the player moves the view himself.
    void ComeCloserTo(const Vector3& levelPoint) { m_GlideGoal = levelPoint; }

private:
    void BeginRide();
    void EndRide();
    Vector3 ReadFingers();
    Vector3 ReadWheel() const;
    Vector3 Glide();
    Vector3 GetWayTowards(const Vector3& levelPoint, float depth) const;
    Vector3 KeepInLimits(Vector3 position) const;

    Ref<FollowCamera> m_RideCamera;
    Vector3 m_PositionBeforeRide;
    std::optional<Vector3> m_GlideGoal;
    bool m_IsPanning = false;
    bool m_AreKeysOld = true;      ///< held since a ride or a window, so that they count once they have been let go
    float m_LastPinchDistance = 0; ///< 0 without a pinch
    float m_FarthestDepth = 0;     ///< in the last frame
};
