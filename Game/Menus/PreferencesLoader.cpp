#include "Game/Menus/PreferencesLoader.h"

#include "Game/GameTexts.h"
#include "Game/Levels/BundledFileInstaller.h"
#include "Game/Preferences.h"
#include "Runtime/Scripting/ImplementScript.h"

Coroutine PreferencesLoader::Start() {
    Preferences::Load();
    co_yield WaitForSeconds(TitleTime);
    while (!BundledFileInstaller::Installed) co_yield nullptr;
    Application::LoadLevel(GameTexts::kRideScene);
}

IMPLEMENT_SCRIPT(PreferencesLoader)
