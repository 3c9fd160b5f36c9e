#pragma once

#include "Game/Menus/LevelSelection.h"
#include "Game/Online/WebRequestHelper.h"

/// Follows the menu's choice through the online list: fetches the level when it isn't stored, and its rating. Nothing
/// is asked for the levels that a dragged slider passes. A press gives a download up; the download key asks for it
/// anew.
class OnlineSelection : public Script {
public:
    Ref<LevelSelection> Selection;
    Ref<WebRequestHelper> WebHelper;
    SCRIPT_FIELDS(Selection, WebHelper)

    void Update();
    void OnDestroy();

    // Of the chosen level.
    /// Nothing until it has come.
    std::optional<float> GetRating() const { return m_Rating; }
    std::string GetListedAuthor() const { return WebHelper->FindAuthor(m_Level); }
    /// How its last download has ended. Nothing while none has.
    std::optional<LevelReading> GetDownloadResult() const { return m_DownloadResult; }

private:
    void FollowChoice();
    bool LacksFile() const;
    void Download();
    Coroutine LevelRequestRoutine();

    std::string m_Level;  ///< as its file is called; empty in the other lists, and without a server
    bool m_IsDue = false; ///< the server hasn't been asked about it yet
    std::optional<LevelReading> m_DownloadResult;
    std::optional<float> m_Rating;
    std::optional<WWW> m_RatingRequest;
};
