#include "Game/Online/Banners/BannerManagers.h"

#include "Game/Online/Banners/BannerScripts.h"
#include "Platform/Folders.h"
#include "Runtime/Engine/PlayerPause.h"
#include "Runtime/Scripting/SendMessageQueue.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"

namespace {

float GetShortSide() { return static_cast<float>(std::min(Screen::GetWidth(), Screen::GetHeight())); }
float GetLongSide() { return static_cast<float>(std::max(Screen::GetWidth(), Screen::GetHeight())); }

std::array<float, 4> GetTurn(ScreenOrientation orientation) {
    switch (orientation) {
    case kScreenPortraitUpsideDown: return {-1, 0, 0, -1};
    case kScreenLandscapeLeft: return {0, 1, -1, 0};
    case kScreenLandscapeRight: return {0, -1, 1, 0};
    default: return {1, 0, 0, 1};
    }
}

template <class Manager, class Source> Manager* GetOrMakeManager() {
    Source* source = Source::Get();
    if (!source) return nullptr;
    if (!source->delegate) source->delegate = std::make_unique<Manager>(*source);
    return static_cast<Manager*>(source->delegate.get());
}

/// Of the property list beside the program. Empty when it has none.
std::string ReadPublisherID() {
    constexpr std::string_view kStart = "<string>";
    std::string list;
    ReadWholeFileToString(list, JoinPath(GetBundlePath(), "Info.plist"));
    const size_t start = list.find(kStart, list.find("<key>AMPublisherId</key>"));
    if (start == list.npos) return {};
    const std::string rest = list.substr(start + kStart.size());
    return rest.substr(0, rest.find('<'));
}

} // namespace

bool BannerManager::IsTablet() {
    constexpr float kNarrowestTablet = 768;
    return GetShortSide() >= kNarrowestTablet;
}

void BannerManager::SetBannerIsOnBottom(bool isOnBottom) {
    m_AdBannerOnBottom = isOnBottom;
    Place();
}

// The screen is measured upright, so a banner of a turned picture lies along its left or right side.
void BannerManager::PlaceView(Size size, bool isInside, bool isAnimated) {
    const bool isTurnedOver = m_Orientation == kScreenPortraitUpsideDown || m_Orientation == kScreenLandscapeLeft;
    const bool isSideways = IsLandscape(m_Orientation);
    const float length = isSideways ? GetLongSide() : GetShortSide(),
                depth = isSideways ? GetShortSide() : GetLongSide();
    const float inwards = isInside ? size.height : 0;
    const float along = (length - size.width) / 2;
    const float across = m_AdBannerOnBottom != isTurnedOver ? depth - inwards : inwards - size.height;
    m_View.frame =
        isSideways ? Rectf{across, along, size.height, size.width} : Rectf{along, across, size.width, size.height};
    m_View.transform = GetTurn(m_Orientation);
    m_Source.Place(m_View, isAnimated);
}

void BannerManager::ActionWillBegin() {
    m_View.alpha = 0;
    Place();
    ShellSetPaused(true);
}

void BannerManager::ActionDidFinish() {
    m_View.alpha = 1;
    Place();
    ShellSetPaused(false);
}

AdManager* AdManager::SharedManager() { return GetOrMakeManager<AdManager, SystemBanners>(); }

void AdManager::CreateAdBanner() {
    if (std::exchange(m_HasBanner, true)) return;
    m_BannerCreatedInPortrait = !IsLandscape(m_Orientation);
    m_Banners.CreateBanner();
    m_Banners.SetContentSize(IsLandscape(m_Orientation));
}

void AdManager::DestroyAdBanner() {
    if (std::exchange(m_HasBanner, false)) m_Banners.DestroyBanner();
    m_BannerIsVisible = false;
}

void AdManager::RotateToOrientation(ScreenOrientation orientation) {
    m_Orientation = orientation;
    if (!m_HasBanner) return;
    if (m_BannerCreatedInPortrait && IsLandscape(orientation) && !IsTablet()) {
        Debug::Log("recreating adView because it was created in portrait and we are now in landscape");
        DestroyAdBanner();
        CreateAdBanner();
    }
    m_Banners.SetContentSize(IsLandscape(orientation));
    Place();
}

void AdManager::Slide(bool isAnimated) {
    constexpr Size kSizes[2][2] = {{{320, 50}, {480, 32}}, {{768, 66}, {1024, 66}}};
    if (m_HasBanner) PlaceView(kSizes[IsTablet()][IsLandscape(m_Orientation)], m_BannerIsVisible, isAnimated);
}

void AdManager::DidLoadAd() {
    if (std::exchange(m_BannerIsVisible, true)) return;
    Slide(true);
    TellScripts();
}

void AdManager::DidFailToReceiveAd(const std::string& error) {
    Debug::Log("------ bannerView:didFailToReceiveAdWithError: " + error);
    if (std::exchange(m_BannerIsVisible, false)) Slide(true);
    TellScripts();
}

void AdManager::TellScripts() const {
    if (m_FireHideShowEvents) QueueSendMessage(AdEventReceiver::kName, "adViewDidShow", m_BannerIsVisible ? "1" : "0");
}

MobclixManager* MobclixManager::SharedManager() { return GetOrMakeManager<MobclixManager, NetworkBanners>(); }

MobclixManager::MobclixManager(NetworkBanners& source)
    : BannerManager(source), m_Client(source), m_Size(IsTablet() ? Size{468, 60} : Size{320, 50}) {
    m_Client.CreateBanner();
}

void MobclixManager::SetShown(bool isShown) {
    m_View.isHidden = !isShown;
    Place();
    m_Client.SetRefreshing(isShown);
}

void MobclixManager::RotateToOrientation(ScreenOrientation orientation) {
    m_Orientation = orientation;
    SetShown(!m_View.isHidden);
}

std::string MobclixManager::GetPublisherKey(int request) {
    constexpr int kRequestWithKey = -750;
    static const std::string key = ReadPublisherID();
    Debug::Log("suballocate: " + Convert::ToText(request));
    return request == kRequestWithKey ? key : "";
}
