// What the game knows of its screen.
#pragma once

#include "Platform/Window.h"

/// How the picture stands on the device, as scripts see it.
enum ScreenOrientation : int {
    kScreenOrientationUnknown,
    kScreenPortrait,
    kScreenPortraitUpsideDown,
    kScreenLandscapeLeft,
    kScreenLandscapeRight,
    kScreenAutomatic, ///< can only be asked for: the picture follows the device
};

constexpr bool IsLandscape(ScreenOrientation orientation) {
    return orientation == kScreenLandscapeLeft || orientation == kScreenLandscapeRight;
}

class ScreenManager {
public:
    /// The size of the window in pixels.
    int GetWidth() const { return m_Width; }
    int GetHeight() const { return m_Height; }
    /// For whoever owns the window. The size is remembered for the next start.
    void SetSize(int width, int height);
    /// Takes the remembered size, or this one when there is none.
    void RestoreSize(int width, int height);

    ScreenOrientation GetOrientation() const { return m_Orientation; }
    void SetOrientation(ScreenOrientation orientation) { m_Orientation = orientation; }
    /// The player turns the picture after the frame.
    void RequestOrientation(ScreenOrientation orientation) { m_RequestedOrientation = orientation; }
    ScreenOrientation GetRequestedOrientation() const { return m_RequestedOrientation; }

    bool IsWide() const { return m_Width >= m_Height; }
    /// How the device is held. Until it is turned that is as the picture stands, if the window's shape agrees; else a
    /// wide window has its top to the left, and a high one is upright.
    DeviceOrientation GetDeviceOrientation() const {
        if (m_TurnedTo != kOrientationUnknown) return m_TurnedTo;
        if (IsLandscape(m_Orientation) == IsWide()) return static_cast<DeviceOrientation>(m_Orientation);
        return IsWide() ? kLandscapeLeft : kPortrait;
    }
    void TurnDevice(DeviceOrientation orientation) { m_TurnedTo = orientation; }

private:
    int m_Width = 0;
    int m_Height = 0;
    ScreenOrientation m_Orientation = kScreenPortrait;
    ScreenOrientation m_RequestedOrientation = kScreenOrientationUnknown;
    DeviceOrientation m_TurnedTo = kOrientationUnknown;
};

ScreenManager& GetScreenManager();
