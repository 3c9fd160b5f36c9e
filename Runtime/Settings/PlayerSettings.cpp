#include "Runtime/Settings/PlayerSettings.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace {

/// Which shapes of screens the product is made for. Nothing here asks.
struct AspectRatios {
    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        for (const char* ratio : {"4:3", "5:4", "16:10", "16:9", "Others"}) {
            bool isSupported = true;
            transfer.Transfer(isSupported, ratio);
        }
        transfer.Align();
    }
};

} // namespace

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
    default: return false;
    }
}

template <class TransferFunction> void PlayerSettings::Transfer(TransferFunction& transfer) {
    // Files carry settings for other players too, at these places.
    const auto unused = [&](auto value, const char* name) { transfer.Transfer(value, name); };

    Super::Transfer(transfer);
    transfer.SetVersion(2);
    unused(false, "AndroidProfiler");
    transfer.Align();
    transfer.Transfer(m_DefaultOrientation, "defaultScreenOrientation");
    unused(2, "targetDevice");
    transfer.Transfer(m_Platform, "targetPlatform");
    unused(0, "targetResolution");
    transfer.Align();
    unused(std::string(), "companyName");
    transfer.Transfer(m_ProductName, "productName");
    unused(std::string(), "reservedText");
    transfer.Transfer(m_ScreenWidth, "defaultScreenWidth");
    transfer.Transfer(m_ScreenHeight, "defaultScreenHeight");
    unused(600, "defaultScreenWidthWeb");
    unused(450, "defaultScreenHeightWeb");
    unused(1, "m_RenderingPath");
    unused(1, "displayResolutionDialog");
    transfer.Transfer(m_AllowPortrait, "allowedAutorotateToPortrait");
    transfer.Transfer(m_AllowPortraitUpsideDown, "allowedAutorotateToPortraitUpsideDown");
    transfer.Transfer(m_AllowLandscapeRight, "allowedAutorotateToLandscapeRight");
    transfer.Transfer(m_AllowLandscapeLeft, "allowedAutorotateToLandscapeLeft");
    unused(true, "useOSAutorotation");
    unused(false, "use32BitDisplayBuffer");
    transfer.Align();
    unused(false, "defaultIsFullScreen");
    unused(false, "useAlphaInDashboard");
    transfer.Transfer(m_RunInBackground, "runInBackground");
    unused(false, "captureSingleScreen");
    unused(false, "Override IPod Music");
    unused(true, "usePlayerLog");
    unused(false, "reservedFlag");
    unused(true, "xboxSkinOnGPU");
    transfer.Align();
    unused(AspectRatios(), "m_SupportedAspectRatios");
    transfer.Transfer(m_MinimumScreenWidth, "minimumScreenWidth");
    transfer.Transfer(m_MinimumScreenHeight, "minimumScreenHeight");
    transfer.Transfer(m_Icon, "icon");
}

IMPLEMENT_CLASS(PlayerSettings)
