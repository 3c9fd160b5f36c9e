#include "Game/Online/RideReport.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "Game/Online/LevelServer.h"
#include "Game/Online/Preferences.h"

#include <algorithm>

static std::string GetLevelName() { return ToLevelFileName(GameState::ChosenLevel); }

Coroutine RideReport::FetchRatingRoutine() {
    if (GameState::ChosenLevelKind != LevelStore::kOnline) co_return;
    const WWW request = LevelServer::RequestRating(GetLevelName());
    co_yield request;
    m_Rating = LevelServer::ReadRating(request);
}

Coroutine RideReport::SubmitTimeRoutine(float seconds) {
    if (GameState::ChosenLevelKind == LevelStore::kOwn) co_return;
    const WWW request = LevelServer::SubmitTime(GetLevelName(), seconds);
    co_yield request;
    m_Record = LevelServer::ReadRecord(request);
}

Coroutine RideReport::SubmitRatingRoutine(int stars) {
    const std::string level = GameState::ChosenLevel;
    m_IsRatingSent = true;
    const WWW request = LevelServer::SubmitRating(GetLevelName(), stars);
    co_yield request;
    m_Rating = LevelServer::ReadRating(request);
    if (!m_Rating) co_return;
    GameState::RatedLevels.Push(level);
    Preferences::Save();
}

bool RideReport::MayRate() const {
    return m_Rating && !m_IsRatingSent && std::ranges::count(GameState::RatedLevels, GameState::ChosenLevel) == 0;
}
