#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Settings/ScreenManager.h"

namespace Nuvak {

/// How a camera's lights reach its picture.
enum RenderingPath : int {
    kRenderingPathOfProject = -1, ///< for cameras
    kRenderingPathVertexLit,      ///< the only one that this device has
    kRenderingPathForward,
    kRenderingPathDeferred,
};

/// What a project says about itself and its screen.
class PlayerSettings : public GlobalGameManager {
    DECLARE_CLASS(PlayerSettings, GlobalGameManager)
public:
    /// Also names the folder of its user's files.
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
    /// False, with a report, for what isn't one of the four orientations.
    bool IsOrientationAllowed(ScreenOrientation orientation) const;

    /// Whether the game goes on while the user does something else.
    bool GetRunInBackground() const { return m_RunInBackground; }
    void SetRunInBackground(bool runInBackground) { m_RunInBackground = runInBackground; }

    // What a phone's player would ask.
    int GetTargetResolution() const { return m_TargetResolution; }
    bool GetUseOSAutorotation() const { return m_UseOSAutorotation; }
    bool GetUse32BitDisplayBuffer() const { return m_Use32BitDisplayBuffer; }

    void CheckConsistency() override;

private:
    /// Which shapes of screens the product is made for.
    struct AspectRatios {
        bool isSupported[5] = {true, true, true, true, true};
        template <class TransferFunction> void Transfer(TransferFunction& transfer);
    };

    std::string m_ProductName;
    int m_Platform = 8;
    int m_ScreenWidth = 1024;
    int m_ScreenHeight = 768;
    int m_MinimumScreenWidth = 1;
    int m_MinimumScreenHeight = 1;
    PPtr<Object> m_Icon;
    enum class Orientation { Portrait, PortraitUpsideDown, LandscapeRight, LandscapeLeft, Automatic };
    Orientation m_DefaultOrientation = Orientation::Automatic; // as the two numbers make the window
    bool m_AllowPortrait = true;
    bool m_AllowPortraitUpsideDown = true;
    bool m_AllowLandscapeRight = true;
    bool m_AllowLandscapeLeft = true;
    bool m_RunInBackground = false;

    // Files carry settings for other players too. They are only kept.
    bool m_AndroidProfiler = false;
    int m_TargetDevice = 2;
    int m_TargetResolution = 0;
    std::string m_CompanyName;
    std::string m_ReservedText;
    int m_DefaultScreenWidthWeb = 600;
    int m_DefaultScreenHeightWeb = 450;
    RenderingPath m_RenderingPath = kRenderingPathForward;
    int m_DisplayResolutionDialog = 1;
    bool m_UseOSAutorotation = true;
    bool m_Use32BitDisplayBuffer = false;
    bool m_DefaultIsFullScreen = false;
    bool m_UseAlphaInDashboard = false;
    bool m_CaptureSingleScreen = false;
    bool m_OverrideIPodMusic = false;
    bool m_UsePlayerLog = true;
    bool m_ReservedFlag = false;
    bool m_XboxSkinOnGPU = true;
    AspectRatios m_SupportedAspectRatios;
};

} // namespace Nuvak
