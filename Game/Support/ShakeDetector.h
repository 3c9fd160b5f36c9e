#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Feels the device being shaken: its acceleration differs much from that of the last second.
class ShakeDetector {
public:
    void Start() { m_LowPassAcceleration = Input::GetAcceleration(); }

    /// Once a frame.
    bool IsShaken() {
        const Vector3 acceleration = Input::GetAcceleration();
        m_LowPassAcceleration = Lerp(m_LowPassAcceleration, acceleration, kLowPassFactor);
        return (acceleration - m_LowPassAcceleration).LengthSquared() >= kShakeThreshold * kShakeThreshold;
    }

private:
    static constexpr float kLowPassFactor = 1.0f / 60;
    static constexpr float kShakeThreshold = 2; ///< in g

    Vector3 m_LowPassAcceleration;
};
