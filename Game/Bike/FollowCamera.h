#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

/// The camera of a ride. It backs away until a bike stands, flies to it, makes the ride live, and then trails the
/// rider, on his bike or off it: the faster he is, the further it falls behind and looks ahead. The wind is heard
/// from its first flight on.
class FollowCamera : public Script {
public:
    float BackOffDistance = 0;       ///< how far from the track it waits
    float Height = 0, AimHeight = 0; ///< how far above the rider it is, and what it looks at
    /// The most seconds that the first flight takes, and each later one. Over a long way it flies faster for that.
    float FirstFlightTime = kInfinity, FlightTime = kInfinity;
    SCRIPT_FIELDS(BackOffDistance, Height, AimHeight, FirstFlightTime, FlightTime)

    void Start();
    void Update();

private:
    static constexpr float kNearestDepth = -200;

    void BackOff();
    void FindTarget();
    Vector3 GetApproachSpot() const;
    void Approach();
    void Level();
    void WatchTarget();
    void Follow();
    void Aim();

    Ref<Rigidbody> m_Target;
    Vector3 m_Place, m_Velocity; ///< of the target, as far as it is followed
    Ref<Transform> m_AimPoint;
    float m_FlightSpeed = 0; ///< 0 before the first flight
    float m_LookAhead = 0;
    float m_Lead = 0;                  ///< of the camera and what it looks at, along the track
    float m_FlightHeight = 0;          ///< above the landing
    float m_Drop = 0;                  ///< of what it looks at, in a high flight
    float m_ZoomLimit = kNearestDepth; ///< the greatest z
};
