#include "Game/Menus/PreferencesLoader.h"

#include "Game/GameTexts.h"
#include "Game/Menus/BundledFileInstaller.h"
#include "Game/Menus/LoadingCaption.h"
#include "Game/Online/Preferences.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kDoubleClickTime = 0.75f; ///< real seconds: the longest double clicks of slow hands

Coroutine PreferencesLoader::Start() {
    GUI::SetDoubleClickTime(kDoubleClickTime);
    Preferences::Load();
    co_yield WaitForSeconds(TitleTime);
    while (!BundledFileInstaller::Installed) co_yield nullptr;
    Application::LoadLevel(GameTexts::kRideScene);
}

void PreferencesLoader::OnGUI() {
    constexpr int kSize = 1024;
    GUI::SetSkin(Skin);
    GUI::DrawImage(Rect((Screen::GetWidth() - kSize) / 2, (Screen::GetHeight() - kSize) / 2, kSize, kSize),
                   SplashImage);
    DrawLoadingCaption();
}

IMPLEMENT_SCRIPT(PreferencesLoader)
