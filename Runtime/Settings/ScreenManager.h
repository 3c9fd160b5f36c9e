// What the game knows of its screen.
#pragma once

#include "Platform/Window.h"

namespace Nuvak {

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

/// Where the window has room for the least screen of the project several times, the GUI grows: scripts, the GUI and the
/// pointer then count in larger pixels, each of which is a square of those of the window. Only who draws in three
/// dimensions or reads a picture back needs to know.
class ScreenManager {
public:
    static constexpr int kLargestScale = 3; ///< there are pictures for these

    /// The size of the screen as scripts count it.
    int GetWidth() const { return CountLargePixels(m_Width); }
    int GetHeight() const { return CountLargePixels(m_Height); }
    /// How many of the window's pixels stand side by side in one of those.
    int GetScale() const { return m_Scale; }
    /// The size of the window.
    int GetWindowWidth() const { return m_Width; }
    int GetWindowHeight() const { return m_Height; }

    /// What all of the GUI has room in. Without it, or with a single pixel, the GUI doesn't grow.
    void SetLeastSize(int width, int height);
    /// For whoever owns the window. Another size than before is remembered for the next start.
    void SetSize(int width, int height);
    /// Takes the remembered size, or this one when there is none.
    void RestoreSize(int width, int height);

    ScreenOrientation GetOrientation() const { return m_Orientation; }
    void SetOrientation(ScreenOrientation orientation) { m_Orientation = orientation; }
    /// The player turns the picture after the frame.
    void RequestOrientation(ScreenOrientation orientation) { m_RequestedOrientation = orientation; }
    ScreenOrientation GetRequestedOrientation() const { return m_RequestedOrientation; }

    /// The player's window holds the pointer from the next frame on.
    void LockCursor(bool isLocked) { m_IsCursorLocked = isLocked; }
    bool IsCursorLocked() const { return m_IsCursorLocked; }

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
    /// The last one may be cut off.
    int CountLargePixels(int pixels) const { return (pixels + m_Scale - 1) / m_Scale; }
    void ChooseScale();

    int m_Width = 0;
    int m_Height = 0;
    int m_LeastWidth = 1;
    int m_LeastHeight = 1;
    int m_Scale = 1;
    ScreenOrientation m_Orientation = kScreenPortrait;
    ScreenOrientation m_RequestedOrientation = kScreenOrientationUnknown;
    bool m_IsCursorLocked = false;
    DeviceOrientation m_TurnedTo = kOrientationUnknown;
};

ScreenManager& GetScreenManager();

} // namespace Nuvak
