#include "Game/Menus/OnlineSelection.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Runtime/Scripting/ImplementScript.h"

void OnlineSelection::Update() {
    FollowChoice();
    if (m_IsDue && !Input::GetMouseButton(0)) {
        m_IsDue = false;
        StartCoroutine(LevelRequestRoutine());
        if (LacksFile()) Download();
    } else if (Input::GetKeyDown(kMouseButton0) && !WebHelper->GetPendingItem().empty()) {
        WebHelper->CancelItem();
        m_DownloadResult = LevelReading::Unreadable;
    } else if (Input::GetKeyDown(GameTexts::kDownloadKey) && !m_Level.empty()) {
        Download();
    }
    GameState::PreviewReady = WebHelper->GetPendingItem().empty() && !(m_IsDue && LacksFile());
}

void OnlineSelection::OnDestroy() { GameState::PreviewReady = true; }

void OnlineSelection::FollowChoice() {
    const bool isOnline = GameState::ChosenLevelKind == LevelStore::kOnline && Selection->GetCount() > 0;
    const std::string level = isOnline && LevelServer::IsSet() ? ToLevelFileName(GameState::ChosenLevel) : "";
    if (level == m_Level) return;
    m_Level = level;
    m_IsDue = !level.empty();
    WebHelper->CancelItem();
    if (m_RatingRequest) m_RatingRequest->Cancel();
    m_RatingRequest.reset();
    m_DownloadResult.reset();
    m_Rating.reset();
}

bool OnlineSelection::LacksFile() const {
    const LevelSelection::State state = Selection->GetState();
    return state == LevelSelection::State::Missing || state == LevelSelection::State::Unreadable;
}

void OnlineSelection::Download() {
    m_DownloadResult.reset();
    LevelStore before(m_Level);
    const bool isReplaced =
        Selection->GetState() == LevelSelection::State::Ready && before.Read(LevelStore::kOnline) == LevelReading::Done;
    WebHelper->RequestItem(m_Level, [=, this](LevelReading reading, const LevelStore& level) {
        m_DownloadResult = reading;
        if (reading != LevelReading::Done) return;
        // Times go by name, so this one may be that of the player's own level. It goes only with a track that changed.
        if (isReplaced && !level.IsRiddenLike(before)) GameState::BestTimes.Remove(ToShownLevelName(level.LevelName));
        Selection->ShowPreview();
    });
}

Coroutine OnlineSelection::LevelRequestRoutine() {
    const WWW request = m_RatingRequest.emplace(LevelServer::RequestRating(m_Level));
    co_yield request;
    if (m_RatingRequest == request) m_Rating = LevelServer::ReadRating(request);
}

IMPLEMENT_SCRIPT(OnlineSelection)
