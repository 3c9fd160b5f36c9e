#pragma once

#include "NuvakEngine/GUI.h"
#include "NuvakEngine/NuvakEngine.h"

/// The first scene: reads the player's preferences and shows the title until the first ride can begin.
class PreferencesLoader : public Script {
public:
    static constexpr std::string_view StartText = "1.0"; ///< the game's version

    Ref<GUISkin> Skin;
    Ref<Texture> SplashImage;
    float TitleTime = 1; ///< the least game seconds for which it shows
    SCRIPT_FIELDS(Skin, SplashImage, TitleTime)

    Coroutine Start();
    void OnGUI();
};
