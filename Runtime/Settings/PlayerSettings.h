#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Settings/ScreenManager.h"

/// What a project says about itself and its screen.
class PlayerSettings : public GlobalGameManager {
    DECLARE_CLASS(PlayerSettings, GlobalGameManager)
public:
    const std::string& GetProductName() const { return m_ProductName; }
    /// What scripts are told that they run on: 8 is a phone, where players steer by touches, not keys.
    int GetPlatform() const { return m_Platform; }

    /// The window's first size.
    int GetScreenWidth() const { return m_ScreenWidth; }
    int GetScreenHeight() const { return m_ScreenHeight; }
    /// The user can't make it smaller than this.
    int GetMinimumScreenWidth() const { return m_MinimumScreenWidth; }
    int GetMinimumScreenHeight() const { return m_MinimumScreenHeight; }
    /// A readable texture that stands for the window on the desktop, or null.
    Object* GetIcon() const { return m_Icon; }
    ScreenOrientation GetDefaultOrientation() const;
    /// False for what isn't one of the four orientations.
    bool IsOrientationAllowed(ScreenOrientation orientation) const;

    /// Whether the game goes on while the user does something else.
    bool GetRunInBackground() const { return m_RunInBackground; }
    void SetRunInBackground(bool runInBackground) { m_RunInBackground = runInBackground; }

private:
    std::string m_ProductName;
    int m_Platform = 8;
    int m_ScreenWidth = 1024;
    int m_ScreenHeight = 768;
    int m_MinimumScreenWidth = 1;
    int m_MinimumScreenHeight = 1;
    PPtr<Object> m_Icon;
    enum class Orientation { Portrait, PortraitUpsideDown, LandscapeRight, LandscapeLeft, Automatic };
    Orientation m_DefaultOrientation = Orientation::Portrait;
    bool m_AllowPortrait = true;
    bool m_AllowPortraitUpsideDown = true;
    bool m_AllowLandscapeRight = true;
    bool m_AllowLandscapeLeft = true;
    bool m_RunInBackground = false;
};
