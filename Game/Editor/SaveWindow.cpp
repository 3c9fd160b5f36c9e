#include "Game/Editor/SaveWindow.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "Game/Support/KeyPress.h"

#include <algorithm>

namespace {

/// They separate the pieces of paths, names and lists, or some file system refuses them.
constexpr std::u32string_view kForbiddenChars = U"_#;|/\\.:*?\"<>";
constexpr size_t kLongestName = 24; ///< in letters. A file that somebody has named may have more
constexpr float kLeft = HudWindow::kMargin, kWidth = 392;
constexpr std::string_view kNameCaption = "Level name:";
constexpr Color kWarningColour = {1, 0.85f, 0.4f, 1};

bool IsNameOfGame(const std::string& fileName) { return LevelStore(fileName).Exists(LevelStore::kBuiltIn); }

} // namespace

void SaveWindow::ChooseNewName() {
    int number = 0;
    do {
        ++number;
        FileNameText = (number < 10 ? "My level 0" : "My level ") + std::to_string(number);
    } while (LevelStore(GetFileName()).Exists(LevelStore::kOwn));
}

void SaveWindow::ChooseNameLike(const std::string& name, bool isOwn) {
    FileNameText = name;
    if (isOwn && !IsNameOfGame(ToLevelFileName(name))) return;
    constexpr std::string_view kArticle = "The ";
    size_t title = std::min(name.find_first_not_of("0123456789 "), name.size()); // behind "01 "
    if (name.compare(title, kArticle.size(), kArticle) == 0) title += kArticle.size();
    if (title == name.size() || name.starts_with("My ")) return ChooseNewName();
    FileNameText = "My " + name.substr(title);
}

void SaveWindow::Open() {
    GameState::SaveWindowOpen = m_WantsKeys = true;
    Failure.clear();
    m_CheckedName.clear();
}

void SaveWindow::Show(const std::string& ownFileName, std::function<void(std::string)> save) {
    if (!GameState::SaveWindowOpen) return;
    m_Window.Show(GameState::SaveWindowOpen, "Save level", [=, this] {
        if (Draw(ownFileName)) save(GetFileName());
    });
}

bool SaveWindow::Draw(const std::string& ownFileName) {
    const bool isEntered = IsKeyPressed(kKeyReturn);
    NameField(52, kNameCaption, FileNameText, std::max(kLongestName, ownFileName.size()));
    NameField(138, "Your name:", LevelTitleText, kLongestName);
    if (Event::GetCurrent().type == kRepaintEvent && std::exchange(m_WantsKeys, false))
        GUI::FocusNamedControl(kNameCaption);

    const std::string name = GetFileName();
    if (name != m_CheckedName) CheckName(name);
    const bool mayBeSaved = IsLevelFileName(name) && !m_IsNameOfGame;
    const bool replaces = mayBeSaved && name != ownFileName && m_IsNameTaken;
    std::string_view warning = Failure;
    if (warning.empty() && replaces) warning = "You have a level of this name already.";
    if (!mayBeSaved) warning = name.empty() ? "The level needs a name." : "The game has a level of this name.";
    {
        const GUI::ColorScope colour(kWarningColour);
        GUI::Label({kLeft, 228, kWidth, 52}, warning, Style("paragraph"));
    }
    const GUI::EnabledScope enabled(mayBeSaved);
    const bool isPressed = GUI::Button(m_Window.GetButtonPlace(), replaces ? "Replace" : "Save", Style("accent")) ||
                           (isEntered && GUI::GetEnabled() && !replaces);
    if (isPressed && !replaces) CheckName(name); // its file may have come meanwhile
    return isPressed && (replaces || name == ownFileName || !m_IsNameTaken);
}

/// Not in every frame, since it may take a look at every file in the folders.
void SaveWindow::CheckName(const std::string& name) {
    m_CheckedName = name;
    m_IsNameOfGame = IsNameOfGame(name);
    m_IsNameTaken = LevelStore(name).Exists(LevelStore::kOwn);
}

void SaveWindow::NameField(float top, std::string_view caption, std::string& text, size_t longest) {
    GUI::Label({kLeft, top, kWidth, 30}, caption);
    GUI::SetNextControlName(caption);
    if (GUI::TextField({kLeft, top + 32, kWidth, 48}, text,
                       {.maxLength = static_cast<int>(longest), .refused = kForbiddenChars}))
        Failure.clear();
}

/// Without blanks at its ends, which nobody would see.
std::string SaveWindow::GetFileName() const {
    const size_t first = FileNameText.find_first_not_of(' '), last = FileNameText.find_last_not_of(' ');
    return first == FileNameText.npos ? "" : ToLevelFileName(FileNameText.substr(first, last + 1 - first));
}
