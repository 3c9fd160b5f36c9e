// The choice of a bike. Each of two bikes in each of three paints has a slot on a turntable, and the chosen one stands
// in front: slot 3 x bike + paint, when the table is turned by 60 degrees for each slot.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/Audio/AudioClip.h"

/// Keeps its game object, a child of the camera, at one place of the menu and at one size in pixels.
class MenuStage : public Script {
public:
    Vector2 Place; ///< from the menu's middle
    float Distance = 1;
    float PixelsPerUnit = 1;
    float Tilt = 0; ///< the degrees from which it is seen from above
    SCRIPT_FIELDS(Place, Distance, PixelsPerUnit, Tilt)

    void Update();

private:
    Vector2 m_ScreenSize;
};

/// The turntable. It only turns towards larger angles.
class RotationSmoother : public Script {
public:
    Ref<AudioClip> TurnClip;
    float TurnSpeed = 0; ///< degrees in a game second
    SCRIPT_FIELDS(TurnClip, TurnSpeed)

    void Start();
    void Update();

    void SetTarget(float degrees);
    bool IsTurning() const { return m_Angle < m_TargetAngle; }
    float GetAngle() const { return m_Angle; }

private:
    void TurnTo(float degrees);

    float m_Angle = 0, m_TargetAngle = 0;
};

/// A bike on the turntable, which is its father. Touching the one in front chooses the next; any other, itself.
class BikeSelectionControl : public Script {
public:
    int SlotIndex = 0;
    float SpinAnimSpeed = 1; ///< of its wheels
    float SpinRate = 5;      ///< degrees in a game second, about itself
    float FrontScale = 1, BackScale = 1;
    SCRIPT_FIELDS(SlotIndex, SpinAnimSpeed, SpinRate, FrontScale, BackScale)

    void Start();
    void Update();

private:
    void Spin();
    void GrowTowardsFront();
    bool IsTouched() const;
    void ApplySelection();

    Ref<RotationSmoother> m_Turntable;
    Quaternion m_FirstPose;
};
