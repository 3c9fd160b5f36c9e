#pragma once

#include "Game/Menus/OnlineSelection.h"
#include "Game/Online/StarRow.h"
#include "NuvakEngine/GUI.h"
#include "Runtime/Audio/AudioClip.h"

/// The menu's screen: the chosen level, the volumes, the landscape and the options. All of it goes straight into
/// GameState.
class MainMenu : public Script {
public:
    Ref<LevelSelection> Selection;
    Ref<OnlineSelection> Online;
    ScriptArray<Ref<GUISkin>> Skins; ///< by landscape
    GUIStyle PlayStyle;              ///< lies over the picture of a level that can be ridden
    Ref<Texture> FrameImage;
    Ref<Texture> PlaceholderImage;
    Ref<Texture> BadgeImage; ///< marks a level that the player has finished
    Ref<Texture> PreviousImage, NextImage;
    StarRow Stars;
    Ref<AudioClip> ClickClip;
    SCRIPT_FIELDS(Selection, Online, Skins, PlayStyle, FrameImage, PlaceholderImage, BadgeImage, PreviousImage,
                  NextImage, Stars, ClickClip)

    void Start() { Screen::SetShowCursor(true); }
    void Update();
    void OnGUI();

private:
    void DrawListTabs();
    void DrawLevelTitle() const;
    void DrawLevelFacts() const;
    void DrawPreview();
    void DrawLandscapeHint() const;
    void DrawListControls();
    void DrawVolumes();
    void DrawBikeTitle() const;
    void DrawLandscapes();
    void DrawOptions();

    bool m_OwesClick = false;
};
