#include "Game/Online/Banners/BannerScripts.h"

#include "Game/Online/Banners/BannerPlugins.h"
#include "Runtime/Scripting/ImplementScript.h"

/// Turns the picture as the device is held, where that is allowed. Nothing when it stays as it is.
static std::optional<int> FollowDevice(bool allowLandscape, bool allowPortrait) {
    const int held = Input::GetDeviceOrientation();
    if (held == Screen::GetOrientation() || held < kScreenPortrait || held > kScreenLandscapeRight) return std::nullopt;
    const auto orientation = static_cast<ScreenOrientation>(held);
    if (!(IsLandscape(orientation) ? allowLandscape : allowPortrait)) return std::nullopt;
    Screen::SetOrientation(orientation);
    return held;
}

void AdEventReceiver::RemoveAdShown(const void* owner) {
    std::erase_if(AdShown, [owner](const auto& entry) { return entry.first == owner; });
}

void AdEventReceiver::adViewDidShow(const std::string& isVisible) {
    AdVisible = isVisible == "1";
    for (const auto& [owner, handler] : std::vector(AdShown)) handler(AdVisible); // which may remove itself
    if (AdVisible) MobclixBinding::HideBanner();
}

void AdBannerController::Start() {
    AdBinding::CreateAdBanner(BannerOnBottom);
    AdBinding::RotateToOrientation(kScreenLandscapeLeft);
    if (KeepAcrossLevels) {
        DontDestroyOnLoad(*this);
        AdBinding::FireHideShowEvents(true);
        AdEventReceiver::AddAdShown(this, OnAdShown);
    } else if (!KeepObject) {
        Destroy(GetGameObject());
    }
}

void AdBannerController::OnAdShown(bool isVisible) { Debug::Log(isVisible ? "Ad shown: True" : "Ad shown: False"); }

void AdBannerController::Update() {
    if (const auto orientation = FollowDevice(AllowLandscape, AllowPortrait))
        AdBinding::RotateToOrientation(*orientation);
}

void MobclixBannerController::Start() {
    MobclixBinding::StartMobclix();
    MobclixBinding::ShowBanner(BannerOnBottom);
    MobclixBinding::SetRefreshTime(RefreshTime);
    if (Landscape) MobclixBinding::RotateToOrientation(kScreenLandscapeLeft);
    if (!KeepObject) Destroy(GetGameObject());
}

void MobclixBannerController::Update() {
    if (const auto orientation = FollowDevice(Landscape, !Landscape)) MobclixBinding::RotateToOrientation(*orientation);
}

IMPLEMENT_SCRIPT(AdEventReceiver, CalledByName<&AdEventReceiver::adViewDidShow>)
IMPLEMENT_SCRIPT(AdBannerController)
IMPLEMENT_SCRIPT(MobclixBannerController)
