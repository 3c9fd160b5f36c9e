#include "Runtime/Settings/PlayerSettings.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

ScreenOrientation PlayerSettings::GetDefaultOrientation() const {
    switch (m_DefaultOrientation) {
    case Orientation::Portrait: return kScreenPortrait;
    case Orientation::PortraitUpsideDown: return kScreenPortraitUpsideDown;
    case Orientation::LandscapeRight: return kScreenLandscapeRight;
    case Orientation::LandscapeLeft: return kScreenLandscapeLeft;
    case Orientation::Automatic: return kScreenAutomatic;
    default: return kScreenOrientationUnknown;
    }
}

bool PlayerSettings::IsOrientationAllowed(ScreenOrientation orientation) const {
    switch (orientation) {
    case kScreenPortrait: return m_AllowPortrait;
    case kScreenPortraitUpsideDown: return m_AllowPortraitUpsideDown;
    case kScreenLandscapeLeft: return m_AllowLandscapeLeft;
    case kScreenLandscapeRight: return m_AllowLandscapeRight;
    default: ReportMessage("orientation out of range"); return false;
    }
}

void PlayerSettings::CheckConsistency() {
    Super::CheckConsistency();
    m_RenderingPath = std::clamp(m_RenderingPath, kRenderingPathVertexLit, kRenderingPathDeferred);
}

template <class TransferFunction> void PlayerSettings::AspectRatios::Transfer(TransferFunction& transfer) {
    for (bool* next = isSupported; const char* ratio : {"4:3", "5:4", "16:10", "16:9", "Others"})
        transfer.Transfer(*next++, ratio);
    transfer.Align();
}

template <class TransferFunction> void PlayerSettings::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_AndroidProfiler, "AndroidProfiler");
    transfer.Align();
    transfer.Transfer(m_DefaultOrientation, "defaultScreenOrientation");
    transfer.Transfer(m_TargetDevice, "targetDevice");
    transfer.Transfer(m_Platform, "targetPlatform");
    transfer.Transfer(m_TargetResolution, "targetResolution");
    transfer.Align();
    transfer.Transfer(m_CompanyName, "companyName");
    transfer.Transfer(m_ProductName, "productName");
    transfer.Transfer(m_ReservedText, "reservedText");
    transfer.Transfer(m_ScreenWidth, "defaultScreenWidth");
    transfer.Transfer(m_ScreenHeight, "defaultScreenHeight");
    transfer.Transfer(m_DefaultScreenWidthWeb, "defaultScreenWidthWeb");
    transfer.Transfer(m_DefaultScreenHeightWeb, "defaultScreenHeightWeb");
    transfer.Transfer(m_RenderingPath, "m_RenderingPath");
    transfer.Transfer(m_DisplayResolutionDialog, "displayResolutionDialog");
    transfer.Transfer(m_AllowPortrait, "allowedAutorotateToPortrait");
    transfer.Transfer(m_AllowPortraitUpsideDown, "allowedAutorotateToPortraitUpsideDown");
    transfer.Transfer(m_AllowLandscapeRight, "allowedAutorotateToLandscapeRight");
    transfer.Transfer(m_AllowLandscapeLeft, "allowedAutorotateToLandscapeLeft");
    transfer.Transfer(m_UseOSAutorotation, "useOSAutorotation");
    transfer.Transfer(m_Use32BitDisplayBuffer, "use32BitDisplayBuffer");
    transfer.Align();
    transfer.Transfer(m_DefaultIsFullScreen, "defaultIsFullScreen");
    transfer.Transfer(m_UseAlphaInDashboard, "useAlphaInDashboard");
    transfer.Transfer(m_RunInBackground, "runInBackground");
    transfer.Transfer(m_CaptureSingleScreen, "captureSingleScreen");
    transfer.Transfer(m_OverrideIPodMusic, "Override IPod Music");
    transfer.Transfer(m_UsePlayerLog, "usePlayerLog");
    transfer.Transfer(m_ReservedFlag, "reservedFlag");
    transfer.Transfer(m_XboxSkinOnGPU, "xboxSkinOnGPU");
    transfer.Align();
    transfer.Transfer(m_SupportedAspectRatios, "m_SupportedAspectRatios");
    transfer.Transfer(m_MinimumScreenWidth, "minimumScreenWidth");
    transfer.Transfer(m_MinimumScreenHeight, "minimumScreenHeight");
    transfer.Transfer(m_Icon, "icon");
}

IMPLEMENT_CLASS(PlayerSettings)

} // namespace Nuvak
