#include "Game/Menus/MainMenu.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "Game/Levels/SkinStyle.h"
#include "Game/Menus/MenuLayout.h"
#include "Game/Menus/PauseMenu.h"
#include "Game/Online/Preferences.h"
#include "Game/Support/KeyPress.h"
#include "Platform/Folders.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Runtime/Utilities/Text.h"

using MenuLayout::Place;
using State = LevelSelection::State;

namespace {

constexpr float kLeft = 24, kWidth = 300; ///< of what stands on the level's panel
constexpr float kLoudestMusic = 0.5f;
constexpr std::string_view kLandscapeNames[GameState::kLandscapeCount] = {"Mountain", "Desert", "Volcano"};
constexpr std::string_view kRideHints[GameState::kLandscapeCount] = {"Ride it in the mountains",
                                                                     "Ride it in the desert", "Ride it by the volcano"};
constexpr std::string_view kBikeNames[GameState::kBikeCount] = {"Scrambler", "Cruiser"};
constexpr Color kDimmed = {0.25f, 0.25f, 0.3f, 1};

std::string_view DescribeTrouble(State state, std::optional<LevelReading> download) {
    if (!GameState::PreviewReady) return "Loading...";
    if (download == LevelReading::Unreadable) return "Not downloaded.\nPress R to\ntry again.";
    if (download == LevelReading::UnknownThings) state = State::UnknownThings;
    if (download == LevelReading::Crowded) state = State::Crowded;
    switch (state) {
    case State::NoLevels: // the game copies its own there
        return GameState::ChosenLevelKind == LevelStore::kBuiltIn
                   ? "The game's levels\ncan't be stored.\nIs the disk full?"
                   : "No levels here.\nDraw one in\nthe editor!";
    case State::Missing: return "This level isn't\nin its folder.";
    case State::Unreadable: return "This level\ncan't be read.";
    case State::UnknownThings: return "This level needs\nanother version\nof the game.";
    case State::Crowded: return "Too many things\nstand in one place\nof this level.";
    case State::Ready: break;
    }
    return {};
}

/// Over the bikes, since nobody reads the log before something is lost.
void DrawHomeNotice() {
    if (OtherHome::GetMissing().empty()) return;
    const Rect place = Place(-44, -204, 500, 56);
    GUI::Box(place);
    GUI::Label(place, "Your own folder can't be used. Your levels are in\n" + GetDocumentsPath(),
               Style("smallCentered"));
}

bool ArrowButton(float x, const Texture* image, bool leadsSomewhere) {
    const GUI::EnabledScope enabled(leadsSomewhere);
    return GUI::Button({x, 183, 50, 150}, image, Style("tab"));
}

} // namespace

/// A dragged slider clicks once, when it is let go of: so the new volume is heard.
void MainMenu::Update() {
    if (!Input::GetMouseButton(0) && std::exchange(m_OwesClick, false))
        GetComponent<AudioSource>()->PlayOneShot(ClickClip, GameState::SoundVolume);
    Preferences::Note(); // a crash costs none of what has been chosen
}

void MainMenu::OnGUI() {
    UseLandscapeSkin(Skins);
    BeginPanel(Place(-424, -268, 348, 572));
    DrawListTabs();
    DrawLevelTitle();
    DrawLevelFacts();
    DrawListControls();
    DrawPreview(); // behind the arrows, or its button would make them new ones whenever it comes and goes
    DrawVolumes();
    GUI::EndGroup();

    DrawBikeTitle();
    DrawHomeNotice();
    BeginPanel(Place(-44, 52, 500, 252));
    DrawLandscapes();
    DrawOptions();
    GUI::EndGroup();
    m_OwesClick |= GUI::GetChanged();
}

void MainMenu::DrawListTabs() {
    constexpr float kTabWidth = kWidth / LevelStore::kFolderNames.size();
    GUI::Label({kLeft, 16, kWidth, 30}, "Level", Style("title"));
    GUI::Box({kLeft, 54, kWidth, 48}, {}, Style("well"));
    for (const int kind : {LevelStore::kBuiltIn, LevelStore::kOnline, LevelStore::kOwn}) {
        const GUI::EnabledScope enabled(kind == LevelStore::kBuiltIn || !GameState::GetLevelNames(kind).empty());
        const bool isOpen = kind == GameState::ChosenLevelKind;
        const bool isOffline = kind == LevelStore::kOnline && Online->WebHelper->Failed;
        if (GUI::Toggle({kLeft + kind * kTabWidth, 54, kTabWidth, 48}, isOpen,
                        isOffline ? "Offline" : LevelStore::kFolderNames[kind], Style("tab")) != isOpen)
            Selection->OpenList(kind);
    }
}

/// Where name and author don't both fit, the author gives way first.
void MainMenu::DrawLevelTitle() const {
    constexpr float kNarrowestAuthor = 80, kRoom = kWidth - 12;
    const Rect row = {kLeft, 116, kWidth, 30};
    const GUIStyle &nameStyle = Style("bold"), &authorStyle = Style("smallRight");
    const std::string author = Selection->GetAuthor().empty() ? Online->GetListedAuthor() : Selection->GetAuthor();
    const std::string name =
        Shorten(Selection->GetDisplayName(), nameStyle, author.empty() ? kWidth : kRoom - kNarrowestAuthor);
    GUI::Label(row, name, nameStyle);
    if (!author.empty())
        GUI::Label(row, Shorten("by: " + author, authorStyle, kRoom - nameStyle.CalcSize(name).x), authorStyle);
}

/// Its place in the list, its rating and the player's best time.
void MainMenu::DrawLevelFacts() const {
    if (Selection->GetState() == State::NoLevels) return;
    const Rect row = {kLeft, 148, kWidth, 22};
    GUI::Label(row, FormatString("%d of %d", GameState::ChosenLevelIndex + 1, Selection->GetCount()), Style("small"));
    if (const float rating = Online->GetRating().value_or(0); rating > 0) Stars.Draw({122, 151, 16, 16}, rating);
    if (const std::optional<float> best = GameState::BestTimes.Find(GameState::ChosenLevel))
        GUI::Label(row, "Best: " + FormatTime(*best), Style("smallRight"));
}

void MainMenu::DrawPreview() {
    const Rect picture = {74, 183, 200, 150}, frame = {70, 179, 208, 158};
    const bool isReady = Selection->GetState() == State::Ready && GameState::PreviewReady;
    {
        const GUI::ColorScope tint(isReady ? Color::kWhite : kDimmed);
        const Texture* preview = Selection->GetPreview();
        GUI::DrawImage(picture, preview ? preview : PlaceholderImage.Get(), ImageScaleMode::ScaleAndCrop);
    }
    GUI::DrawImage(frame, FrameImage);
    if (!isReady)
        return GUI::Label(picture, DescribeTrouble(Selection->GetState(), Online->GetDownloadResult()),
                          Style("centered"));
    if (GameState::BestTimes.Find(GameState::ChosenLevel)) GUI::DrawImage({246, 187, 24, 24}, BadgeImage);
    if (Selection->GetLandscape() != GameState::ChosenLandscape) DrawLandscapeHint();
    if (GUI::Button(frame, {}, PlayStyle) || IsKeyPressed(kKeyReturn)) PauseMenu::PlayRequested = true;
}

/// Along the foot of a picture that shows another landscape than the chosen one.
void MainMenu::DrawLandscapeHint() const {
    const Rect place = {74, 309, 200, 24};
    GUI::Box(place);
    GUI::Label(place, kRideHints[GameState::ChosenLandscape], Style("smallCentered"));
}

void MainMenu::DrawListControls() {
    const int last = std::max(Selection->GetCount() - 1, 0);
    int step = 0;
    if (ArrowButton(14, PreviousImage, GameState::ChosenLevelIndex > 0)) step = -1;
    if (ArrowButton(284, NextImage, GameState::ChosenLevelIndex < last)) step = 1;
    if (step != 0) Selection->Step(step);
    m_OwesClick |= step != 0;
    const GUI::EnabledScope enabled(last > 0);
    const float slider = GUI::HSlider({kLeft, 351, kWidth, 24}, GameState::ChosenLevelIndex, 0, last);
    Selection->Select(Convert::ToInteger(Mathf::Round(slider)));
}

void MainMenu::DrawVolumes() {
    GUI::Label({kLeft, 408, kWidth, 30}, "Sound");
    GameState::SoundVolume = GUI::HSlider({kLeft, 441, kWidth, 24}, GameState::SoundVolume, 0, 1);
    GUI::Label({kLeft, 488, kWidth, 30}, "Music");
    GameState::MusicVolume = GUI::HSlider({kLeft, 521, kWidth, 24}, GameState::MusicVolume, 0, kLoudestMusic);
}

/// The bikes themselves stand in the scene, below it.
void MainMenu::DrawBikeTitle() const {
    BeginPanel(Place(-44, -268, 500, 56));
    const Rect row = {24, 13, 452, 30};
    GUI::Label(row, "Bike", Style("title"));
    GUI::Label({90, 13, 200, 30}, kBikeNames[GameState::SelectedBike]);
    GUI::Label(row, "Click a bike to change", Style("smallRight"));
    GUI::EndGroup();
}

void MainMenu::DrawLandscapes() {
    const Rect choices = {24, 54, 150, 174};
    GUI::Label({24, 14, 200, 30}, "Landscape", Style("title"));
    GUI::Box(choices, {}, Style("well"));
    GameState::ChosenLandscape = GUI::ButtonGrid(choices, GameState::ChosenLandscape, kLandscapeNames, 1, Style("tab"));
}

void MainMenu::DrawOptions() {
    const auto toggle = [](float y, bool& option, std::string_view caption) {
        option = GUI::Toggle({244, y, 240, 28}, option, caption);
    };
    GUI::Label({244, 14, 200, 30}, "Options", Style("title"));
    toggle(69, GameState::KeyPictureWanted, "Show introduction");
    toggle(127, GameState::TouchAreasShown, "Show touch areas");
    toggle(185, GameState::TouchAreasSwapped, "Swap touch areas");
}

IMPLEMENT_SCRIPT(MainMenu)
