// The editor. A level goes through it in these steps, which GameState's flags tell apart:
//
//     DrawingTool     the player draws the outline                       then OutlineFinished
//     EditedLevel     a landscape is built on it, and things are placed  then LandscapeBuilt
//     TestRide        he rides it                                        while Running
//     GameHud         he saves it, with its picture                      while PictureBeingTaken
#pragma once

#include "Game/Editor/EditorGuide.h"
#include "Game/Editor/EditorToolbar.h"
#include "Game/Editor/HelpWindow.h"
#include "Game/Editor/LevelDraft.h"
#include "Game/Editor/LevelListWindow.h"
#include "Game/Editor/NoticeWindow.h"
#include "Game/Editor/SaveWindow.h"
#include "Game/Editor/TestRide.h"
#include "Game/Editor/UploadWindow.h"
#include "Game/Online/WebRequestHelper.h"

/// Shows the editor's bar and windows, does what their buttons ask for, and moves levels between the scene and their
/// files. Nothing here throws work away without asking, and what fails leaves the level on the screen as it was.
class GameHud : public Script {
public:
    Ref<EditedLevel> Level;
    Ref<TestRide> Ride;
    Ref<WebRequestHelper> WebHelper;
    ScriptArray<Ref<GUISkin>> Skins; ///< by landscape
    ToolIcons ButtonImages;
    Ref<Light> ExtraLightObject;  ///< is off under GameState::PlainLight
    Ref<Light> ShadowLightObject; ///< casts no shadows then
    SCRIPT_FIELDS(Level, Ride, WebHelper, Skins, ButtonImages, ExtraLightObject, ShadowLightObject)

    Coroutine Start();
    void Update();
    void OnGUI();
    void OnDisable();

private:
    void Use(Tool tool);
    void ChooseLandscape();
    void ToggleWindow(Tool tool);
    void ShowWindows();
    /// Asks first when that would lose work.
    void ReplaceLevel(std::string caption, std::function<void()> replace);

    void GoOnWith(const LevelDraft::Draft& draft);
    void KeepDraft() const;
    void ClearLevel();
    void RefreshLevelLists();
    /// From its folder, or else from the server.
    void ReadLevel(int kind, std::string fileName);
    void OpenLevel(int kind, LevelReading reading, const LevelStore& level);
    Coroutine SaveLevelRoutine(std::string fileName);
    void UploadLevel();
    Coroutine UploadLevelRoutine(LevelStore level);

    EditorToolbar m_Toolbar;
    EditorGuide m_Guide;
    NoticeWindow m_Notice;
    HelpWindow m_Help;
    SaveWindow m_Save;
    LevelListWindow m_LevelList;
    UploadWindow m_Upload;
    bool m_IsReady = false;
    bool m_HasBegunLandscape = false; ///< the last click on its button has chosen the first one
};
