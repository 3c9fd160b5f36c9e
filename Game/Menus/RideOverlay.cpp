#include "Game/Menus/RideOverlay.h"

#include "Game/Bike/BikeController.h"
#include "Game/GameTexts.h"
#include "Game/Levels/LevelFileList.h"
#include "Game/Levels/SkinStyle.h"
#include "Game/Online/Preferences.h"
#include "Game/Ride/LevelSession.h"
#include "Game/Ride/RideReplay.h"
#include "Game/Support/KeyPress.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Runtime/Utilities/Text.h"

namespace {

constexpr int kNoticeWindow = 50;
constexpr int kTimeHeight = 36;
constexpr std::string_view kNotSaved = "Not saved. Is the disk full or write-protected?";

/// A rectangle whose corner is counted from the middle of the screen.
Rect FromMiddle(int x, int y, int width, int height) {
    return Rect(Screen::GetWidth() / 2 + x, Screen::GetHeight() / 2 + y, width, height);
}

/// The same for what follows a ride: further right, since the rider comes to rest at its left.
Rect BesideRider(int x, int y, int width, int height) { return FromMiddle(x + 160, y, width, height); }

/// What a finished ride has to say to the player's best time before it; empty when there was none.
std::string CompareTimes(float seconds, std::optional<float> before) {
    if (!before) return {};
    const bool isFaster = seconds < *before;
    const float difference = std::abs(seconds - *before);
    constexpr float kLeastShown = 0.005f;
    if (difference < kLeastShown) return isFaster ? "By a hair" : "As fast as your best";
    return FormatString("%.2f s %s", difference, isFaster ? "faster than ever before" : "behind your best");
}

/// Of a panel with a time. The fonts differ from machine to machine.
int FindTimeWidth(std::string_view text, const GUIStyle& style) {
    constexpr int kUsual = 180, kMargin = 12;
    return std::max(kUsual, static_cast<int>(style.CalcSize(text).x) + 2 * kMargin);
}

/// Below the scene bar.
void DrawHeadline(std::string_view text) {
    constexpr int kMargin = 12;
    const Rect place(Screen::GetWidth() / 2 - 240, 76, 480, 56);
    GUI::Box(place);
    GUI::Label(place, Shorten(text, Style("heading"), place.width - 2 * kMargin), Style("heading"));
}

} // namespace

void RideOverlay::Start() {
    m_ShowsKeys = GameState::KeyPictureWanted;
    m_NoticeRect = FromMiddle(-200, -110, 400, 220);
    StartCoroutine(m_Report.FetchRatingRoutine());
}

/// Late, so that the clock sees this frame's flags whoever sets them.
void RideOverlay::LateUpdate() {
    m_Clock.Update();
    m_Advice.Update();
    m_TouchAreas.Update();
    if (GameState::IsRideLive()) m_HasRidden = true;
    // Any other key may have been meant for the camera's flight, or for another window.
    const bool isSteered = BikeController::GetThrottle() != 0 || BikeController::GetLean() != 0;
    if (GameState::IsRideLive() && isSteered) m_ShowsKeys = false;
    if (!GameState::Finished)
        m_Result = Result::None;
    else if (m_Result == Result::None)
        NoteResult();
}

void RideOverlay::NoteResult() {
    m_Result = Result::Finished;
    m_Comparison = CompareTimes(GetElapsed(), GameState::BestTimes.Find(GameState::ChosenLevel));
    StartCoroutine(m_Report.SubmitTimeRoutine(GetElapsed()));
    if (!GameState::BestTimes.Offer(GameState::ChosenLevel, GetElapsed())) return;
    m_Result = Result::NewBest;
    Preferences::Save();
}

void RideOverlay::GoToNextLevel() const {
    LevelFileList::SelectNext();
    Preferences::Save();
    Application::LoadLevel(GameTexts::kRideScene);
}

void RideOverlay::OnGUI() {
    UseLandscapeSkin(Skins);
    if (GameState::IsNoticeShown()) {
        m_NoticeRect = GUI::Window(
            kNoticeWindow, m_NoticeRect, [this](int) { DrawNotice(); }, "Level not compatible");
        return;
    }
    m_TouchAreas.Draw(TouchAreaImage);
    DrawTimes();
    DrawIntroduction();
    if (!GetAdvice().empty()) DrawHeadline(GetAdvice());
    if (GameState::IsReplayShown()) return DrawReplayBanner();
    if (m_Result == Result::None) return;
    DrawFinishPanel();
    DrawServerPanel();
}

/// In the lower corners, on panels that reach beyond the screen.
void RideOverlay::DrawTimes() const {
    const int top = Screen::GetHeight() - kTimeHeight;
    const float seconds =
        GameState::IsReplayShown() ? std::min(RideReplay::Get()->GetShownSeconds(), GetElapsed()) : GetElapsed();
    const std::string time = "Time: " + FormatTime(seconds);
    const int timeWidth = FindTimeWidth(time, Style("bold"));
    GUI::Box(Rect(-kOverhang, top, timeWidth + kOverhang, kTimeHeight + kOverhang));
    GUI::Label(Rect(12, top, timeWidth, kTimeHeight), time, Style("bold"));
    const std::optional<float> best = GameState::BestTimes.Find(GameState::ChosenLevel);
    if (!best) return;
    const std::string bestTime = "Best: " + FormatTime(*best);
    const int bestWidth = FindTimeWidth(bestTime, Style("centered")), left = Screen::GetWidth() - bestWidth;
    GUI::Box(Rect(left, top, bestWidth + kOverhang, kTimeHeight + kOverhang));
    GUI::Label(Rect(left, top, bestWidth, kTimeHeight), bestTime, Style("centered"));
}

/// The keys below the bike until he rides, and the name of the level above it until the ride is live.
void RideOverlay::DrawIntroduction() const {
    if (m_ShowsKeys) {
        const Rect place(Screen::GetWidth() / 2 - 264, Screen::GetHeight() - 168, 528, 160);
        GUI::Box(place);
        GUI::DrawImage(place, IntroImage);
    }
    if (m_HasRidden) return;
    DrawHeadline(GameState::ChosenLevel);
    if (LevelSession::Get()->IsDownloading()) GUI::Box(FromMiddle(-90, -24, 180, 48), "Downloading...");
}

void RideOverlay::DrawFinishPanel() const {
    BeginPanel(BesideRider(-200, -100, 400, 200));
    GUI::Label({20, 14, 360, 36}, m_Result == Result::NewBest ? "New best time!" : "Level finished!", Style("heading"));
    GUI::Label({20, 48, 360, 48}, FormatTime(GetElapsed()), Style("large"));
    const bool isLost = m_Result == Result::NewBest && !PlayerPrefs::AreKept();
    GUI::Label({20, 92, 360, 24}, isLost ? kNotSaved : m_Comparison, Style("smallCentered"));
    const bool isOnlyLevel = GameState::GetLevelNames(GameState::ChosenLevelKind).size() == 1;
    const float left = isOnlyLevel ? 138 : 72;
    if (GUI::Button({left, 124, 124, 48}, "Again")) LevelSession::Get()->Respawn();
    GUI::Label({left, 172, 124, 24}, "R", Style("smallCentered"));
    if (!isOnlyLevel) DrawNextButton();
    GUI::EndGroup();
    if (GUI::Button(BesideRider(-60, 110, 120, 44), "Replay", Style("plate"))) RideReplay::Get()->Show();
}

void RideOverlay::DrawNextButton() const {
    const std::string_view next = LevelFileList::IsLastChosen() ? "First level" : "Next level";
    if (GUI::Button({204, 124, 124, 48}, next, Style("accent")) || IsKeyPressed(kKeyReturn)) GoToNextLevel();
    GUI::Label({204, 172, 124, 24}, "Return", Style("smallCentered"));
}

/// In the place of the scene bar.
void RideOverlay::DrawReplayBanner() const {
    constexpr int kWidth = 340;
    const int left = (Screen::GetWidth() - kWidth) / 2;
    GUI::Box(Rect(left, -kOverhang, kWidth, kOverhang + 76));
    GUI::Label(Rect(left, 6, kWidth, 36), RideReplay::Get()->ReachesFlag() ? "Replay" : "Replay of the beginning",
               Style("heading"));
    GUI::Label(Rect(left, 40, kWidth, 28), "Press any key to go back", Style("centered"));
    // A touch ends it by way of the GUI, which passes over the rest of a double click.
    const Rect everywhere(0, 0, Screen::GetWidth(), Screen::GetHeight());
    if (GUI::Button(everywhere, {}, GUIStyle::GetNone())) RideReplay::Get()->Leave();
}

/// Above the finish panel, where nothing moves under the pointer when an answer comes.
void RideOverlay::DrawServerPanel() {
    constexpr int kBottom = -110, kRow = 40, kMargin = 8;
    const std::optional<float> record = m_Report.GetRecord(), rating = m_Report.GetRating();
    if (!record && !rating) return;
    const int height = kRow * (record.has_value() + rating.has_value()) + 2 * kMargin;
    BeginPanel(BesideRider(-200, kBottom - height, 400, height));
    Rect row = {24, kMargin, 352, kRow};
    if (record) {
        GUI::Label(row, "World record");
        GUI::Label(row, FormatTime(*record), Style("right"));
        row.y += kRow;
    }
    if (rating) DrawRating(row, *rating);
    GUI::EndGroup();
}

void RideOverlay::DrawRating(const Rect& row, float rating) {
    const Rect firstStar = {row.x + 192, row.y + 4, 32, 32};
    GUI::Label(row, m_Report.MayRate() ? "Rate this level" : "Rating");
    if (!m_Report.MayRate()) return Stars.Draw(firstStar, rating);
    if (const int stars = Stars.Ask(firstStar, rating)) StartCoroutine(m_Report.SubmitRatingRoutine(stars));
}

void RideOverlay::DrawNotice() const {
    GUI::Label({24, 56, 352, 96},
               "The level '" + GameState::ChosenLevel +
                   "' has things in it that this version of the game doesn't know.",
               Style("paragraph"));
    if (GUI::Button({150, 156, 100, 44}, "OK", Style("accent"))) Application::LoadLevel(GameTexts::kMenuScene);
    GUI::WindowDragArea();
}

IMPLEMENT_SCRIPT(RideOverlay)
