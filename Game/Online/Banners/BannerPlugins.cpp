#include "Game/Online/Banners/BannerPlugins.h"

#include "Game/Online/Banners/BannerManagers.h"

template <class Manager> static void Rotate(int orientation) {
    Manager* manager = Manager::SharedManager();
    if (manager && orientation >= kScreenPortrait && orientation <= kScreenLandscapeRight)
        manager->RotateToOrientation(static_cast<ScreenOrientation>(orientation));
}

void _iAdCreateAdBanner(bool onBottom) {
    AdManager* manager = AdManager::SharedManager();
    if (!manager) return;
    manager->CreateAdBanner();
    manager->SetBannerIsOnBottom(onBottom);
}

void _iAdDestroyAdBanner() {
    if (AdManager* manager = AdManager::SharedManager()) manager->DestroyAdBanner();
}

void _iAdRotateToOrientation(int orientation) { Rotate<AdManager>(orientation); }

void _iAdFireHideShowEvents(bool fire) {
    if (AdManager* manager = AdManager::SharedManager()) manager->SetFireHideShowEvents(fire);
}

void _mobclixStart() {
    if (MobclixManager* manager = MobclixManager::SharedManager()) manager->GetClient().Start();
}

void _mobclixSetRefreshTime(float seconds) {
    if (MobclixManager* manager = MobclixManager::SharedManager()) manager->GetClient().SetRefreshTime(seconds);
}

void _mobclixShowBanner(bool onBottom) {
    MobclixManager* manager = MobclixManager::SharedManager();
    if (!manager) return;
    manager->SetBannerIsOnBottom(onBottom);
    manager->ShowBanner();
}

void _mobclixHideBanner() {
    if (MobclixManager* manager = MobclixManager::SharedManager()) manager->HideBanner();
}

void _mobclixRotateToOrientation(int orientation) { Rotate<MobclixManager>(orientation); }

void _mobclixLogEvent(int level, const char* process, const char* event, const char* description, bool stop) {
    constexpr int kLevelCount = 5;
    const auto toText = [](const char* text) { return text ? text : ""; };
    MobclixManager* manager = MobclixManager::SharedManager();
    if (manager && level >= 0 && level < kLevelCount)
        manager->GetClient().LogEvent(1 << level, toText(process), toText(event), toText(description), stop);
}
