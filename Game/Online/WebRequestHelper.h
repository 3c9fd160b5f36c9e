#pragma once

#include "Game/Levels/LevelStore.h"
#include "Game/Online/LevelServer.h"

/// Fetches the server's list of levels when its scene starts, and single levels for whoever asks:
///
///     helper->RequestItem(level.LevelName);
///     while (helper->IsItemPending()) co_yield nullptr;
///     if (helper->KeepItem(level) == LevelReading::Done) Show(level);
class WebRequestHelper : public Script {
public:
    std::vector<LevelServer::ListedLevel> Lines; ///< of the last list
    std::string Bytes;                           ///< of the last level
    // The last request of each kind has ended well.
    bool ListDone = false;
    bool ItemDone = true;

    void Start() { Request(); }

    /// When the list has come, GameState's online list holds its levels, and behind them the other stored ones.
    void Request();
    bool IsListPending() const { return m_ListRequest.has_value(); }
    /// Empty for a level that isn't listed.
    std::string FindAuthor(std::string_view name) const;

    /// By its file's name, "Big_Jump". Takes the place of the request before.
    void RequestItem(std::string name) { StartCoroutine(ItemRoutine(std::move(name))); }
    void CancelItem();
    bool IsItemPending() const { return m_ItemRequest.has_value(); }
    /// Reads what has come into the level of that name, and stores it in the folder of online levels.
    LevelReading KeepItem(LevelStore& level) const;

private:
    Coroutine DownloadRoutine();
    void UpdateLevelNames() const;
    Coroutine ItemRoutine(std::string name);

    std::optional<WWW> m_ListRequest, m_ItemRequest; // while they run
};
