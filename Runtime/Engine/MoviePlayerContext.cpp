#include "Runtime/Engine/MoviePlayerContext.h"

#include "Platform/Clock.h"
#include "Runtime/Engine/PlayerPause.h"
#include "Runtime/Settings/PlayerSettings.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

constexpr double kRest = 0.75, kRestMargin = 0.1;
/// The touch that started a movie shall not end it.
constexpr double kSecondsBeforeCancelling = 0.5;

MoviePlayerContext* s_Current = nullptr;
std::optional<double> s_LastFinishTime;

} // namespace

MoviePlayerContext::MoviePlayerContext(std::string url, const MovieSettings& settings, bool preloads)
    : m_Url(std::move(url)), m_Settings(settings), m_Preloads(preloads) {
    if (s_Current) s_Current->Finish();
    s_Current = this;
    PausePlayer(kPlayerPaused);
    const double rested = s_LastFinishTime ? MonotonicSeconds() - *s_LastFinishTime : kRest;
    if (preloads && rested >= 0 && rested < kRest)
        m_DueTime = *s_LastFinishTime + kRest + kRestMargin;
    else
        ActuallyStartTheMovie();
}

MoviePlayerContext* MoviePlayerContext::GetCurrent() { return s_Current; }

void MoviePlayerContext::Update() {
    if (m_DueTime && MonotonicSeconds() >= *m_DueTime) ActuallyStartTheMovie();
}

void MoviePlayerContext::ActuallyStartTheMovie() {
    m_DueTime.reset();
    SystemMoviePlayer* player = SystemMoviePlayer::Get();
    if (!player) return MoviePreloadDidFinish("This system has no movie player.");
    player->Load(m_Url, m_Settings, *this);
    if (!m_Preloads && s_Current == this) Play();
}

void MoviePlayerContext::MoviePreloadDidFinish(const std::string& error) {
    if (!error.empty()) {
        ReportMessage(error);
        Finish();
    } else if (m_Preloads) {
        Play();
    }
}

void MoviePlayerContext::Play() {
    m_PlayTime = MonotonicSeconds();
    SystemMoviePlayer::Get()->Play();
}

void MoviePlayerContext::TouchEnded() {
    if (m_Settings.cancelOnTouch && m_PlayTime && MonotonicSeconds() - *m_PlayTime >= kSecondsBeforeCancelling)
        Finish();
}

void MoviePlayerContext::Finish() {
    if (s_Current != this) return;
    s_Current = nullptr;
    s_LastFinishTime = MonotonicSeconds();
    if (SystemMoviePlayer* player = SystemMoviePlayer::Get(); player && !m_DueTime) player->Close();
    PausePlayer(kPlayerRunning);
}

bool MoviePlayerContext_OS_3_2::ShouldAutorotateTo(ScreenOrientation orientation) {
    const ScreenOrientation requested = GetScreenManager().GetRequestedOrientation();
    return requested == kScreenAutomatic ? GetManager<PlayerSettings>()->IsOrientationAllowed(orientation)
                                         : requested == orientation;
}

} // namespace Nuvak
