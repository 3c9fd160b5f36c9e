#pragma once

#include "Game/Menus/RideAdvice.h"
#include "Game/Menus/RideClock.h"
#include "Game/Menus/TouchAreas.h"
#include "Game/Online/RideReport.h"
#include "Game/Online/StarRow.h"
#include "NuvakEngine/GUI.h"

/// All that is drawn over a ride: the picture of the keys before it, the clock during it, the panel at its end. It
/// keeps the player's best times.
class RideOverlay : public Script {
public:
    ScriptArray<Ref<GUISkin>> Skins; ///< by landscape
    Ref<Texture> IntroImage;
    Ref<Texture> TouchAreaImage;
    StarRow Stars;
    SCRIPT_FIELDS(Skins, IntroImage, TouchAreaImage, Stars)

    void Start();
    void LateUpdate();
    void OnGUI();

    float GetElapsed() const { return m_Clock.GetElapsed(); }
    const RideReport& GetReport() const { return m_Report; }
    std::string_view GetAdvice() const { return m_Advice.GetText(); }

private:
    enum class Result { None, Finished, NewBest };

    void NoteResult();
    void GoToNextLevel() const;

    void DrawTimes() const;
    void DrawIntroduction() const;
    void DrawFinishPanel() const;
    void DrawNextButton() const;
    void DrawServerPanel();
    void DrawRating(const Rect& row, float rating);
    void DrawReplayBanner() const;
    void DrawNotice() const;

    TouchAreas m_TouchAreas;
    RideClock m_Clock;
    RideAdvice m_Advice;
    RideReport m_Report;
    Result m_Result = Result::None;
    std::string m_Comparison; ///< of the result with the best time before it
    bool m_ShowsKeys = false;
    bool m_HasRidden = false;
    Rect m_NoticeRect;
};
