#pragma once

#include "Game/Levels/LevelStore.h"
#include "Game/Online/LevelServer.h"

/// Fetches the server's list of levels when its scene starts, and the levels themselves for the scripts beside it.
class WebRequestHelper : public Script {
public:
    /// Gets the level, when its reading is Done or Crowded.
    using Receiver = std::function<void(LevelReading reading, const LevelStore& level)>;

    std::vector<LevelServer::ListedLevel> Lines; ///< of the last list
    bool Failed = false;                         ///< the server had no list when it was last asked

    void Start() { Request(); }

    /// Fetches the list, and then updates the names.
    void Request();
    bool IsListPending() const { return m_IsListPending; }
    /// Fills GameState's online list with the listed levels, and behind them the other stored ones.
    void UpdateLevelNames() const;
    /// Empty for a level that isn't listed.
    std::string FindAuthor(std::string_view name) const;

    // Levels go by their files' names. One is fetched at a time: a new request cancels the one before, whose receiver
    // then hears nothing.

    /// Whether a level of that LevelStore::Kind that can't be read from its folder may be had from the server.
    static bool CanFetch(int kind) { return kind == LevelStore::kOnline && LevelServer::IsSet(); }
    /// Fetches it, and stores it among the online levels if it can be read.
    void RequestItem(std::string name, Receiver receiver);
    void CancelItem();
    /// Empty while none is being fetched.
    const std::string& GetPendingItem() const { return m_PendingItem; }

private:
    Coroutine DownloadRoutine();
    Coroutine ItemRoutine(Receiver receiver);

    bool m_IsListPending = false;
    std::string m_PendingItem;
    std::optional<WWW> m_ItemRequest;
};
