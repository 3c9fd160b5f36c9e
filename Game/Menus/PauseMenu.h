#pragma once

#include "NuvakEngine/GUI.h"
#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/Audio/AudioClip.h"

/// The bar along the top of every scene, with a button for each. It also sees to it that the preferences are saved.
class PauseMenu : public Script {
public:
    ScriptArray<Ref<GUISkin>> Skins; ///< by landscape
    Ref<AudioClip> ClickClip;
    SCRIPT_FIELDS(Skins, ClickClip)

    /// Asks for a ride of the chosen level.
    static inline bool PlayRequested = false;
    SCRIPT_STATICS(PlayRequested)

    static Rect GetPlace();

    void Start();
    void Update();
    void OnGUI();
    void OnApplicationPause(bool isPaused);
    void OnApplicationQuit();

private:
    bool SceneButton(int slot, std::string_view caption) const;
    void Click() const;
    Coroutine LoadRide();

    std::string m_Scene;
    bool m_Loading = false;
};
