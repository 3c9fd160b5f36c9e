// Lay out the banner of each of the two sources at an edge of the screen, and pause the game while the user looks at
// what a banner opens. Each manager belongs to its source: a system without the source has none.
#pragma once

#include "Platform/SystemViews.h"
#include "Runtime/Settings/ScreenManager.h"

using namespace Nuvak;

class BannerManager : public BannerSource::Delegate {
public:
    void SetBannerIsOnBottom(bool isOnBottom);

    void ActionWillBegin() override;
    void ActionDidFinish() override;

protected:
    struct Size {
        float width, height;
    };

    explicit BannerManager(BannerSource& source) : m_Source(source) {}

    static bool IsTablet();
    /// Tells the source where the banner is now.
    virtual void Place() = 0;
    /// At its edge of the screen, or just beyond it.
    void PlaceView(Size size, bool isInside, bool isAnimated = false);

    ScreenOrientation m_Orientation = GetScreenManager().GetOrientation();
    BannerView m_View;

private:
    BannerSource& m_Source;
    bool m_AdBannerOnBottom = true;
};

/// Of the system's banner, which slides in when an ad has come, and out when none does.
class AdManager final : public BannerManager {
public:
    static AdManager* SharedManager();
    explicit AdManager(SystemBanners& source) : BannerManager(source), m_Banners(source) {}

    void CreateAdBanner();
    void DestroyAdBanner();
    void RotateToOrientation(ScreenOrientation orientation);
    /// Whether the AdEventReceiver hears of it.
    void SetFireHideShowEvents(bool fire) { m_FireHideShowEvents = fire; }

    void DidLoadAd() override;
    void DidFailToReceiveAd(const std::string& error) override;

private:
    void Place() override { Slide(false); }
    void Slide(bool isAnimated);
    void TellScripts() const;

    SystemBanners& m_Banners;
    bool m_HasBanner = false, m_BannerIsVisible = false, m_BannerCreatedInPortrait = false;
    bool m_FireHideShowEvents = false;
};

/// Of the network's banner, which scripts show and hide.
class MobclixManager final : public BannerManager {
public:
    static MobclixManager* SharedManager();
    explicit MobclixManager(NetworkBanners& source);

    NetworkBanners& GetClient() const { return m_Client; }
    void ShowBanner() { SetShown(true); }
    void HideBanner() { SetShown(false); }
    void RotateToOrientation(ScreenOrientation orientation);

    std::string GetPublisherKey(int request) override;

private:
    void Place() override { PlaceView(m_Size, true); }
    void SetShown(bool isShown);

    NetworkBanners& m_Client;
    const Size m_Size;
};
