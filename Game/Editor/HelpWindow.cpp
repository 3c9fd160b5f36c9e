#include "Game/Editor/HelpWindow.h"

#include "Game/GameState.h"

namespace {

struct Step {
    ToolIcon icon;
    std::string_view title, text; ///< the text has two lines at most
};

constexpr Step kSteps[] = {
    {kPencilIcon, "1. Draw the ground",
     "Hold the mouse button and move from left to right. Before that, you can pull the two pins up or down."},
    {kSceneryIcon, "2. Choose a landscape", "Press this button. Press it again for another one."},
    {kThingIcon, "3. Add things",
     "Pull a thing from the bar onto your track. Pull it back to the bar to throw it away. Red things hurt!"},
    {kRideIcon, "4. Ride", "Press this button and hold the up arrow. Escape brings you back."},
    {kSaveIcon, "5. Save", "Give your level a name. You find it in the menu under \"My own\"."},
    {kZoomIcon, "Look closer",
     "Turn the mouse wheel, or press X and Z. Then pull the picture about, or use the arrow keys."},
    {kRotateIcon, "Turn a thing", "Lift it off the ground and press this button. Hold Shift to turn it the other way."},
    {kScaleIcon, "Big or small", "Click a thing, then press this button."},
    {kFixIcon, "Fixed or loose", "A loose thing falls and can be pushed away. A fixed one stays where you put it."},
    {kSeveralIcon, "Many at once",
     "Hold Shift and click them. Now they move together, and Delete removes them. Ctrl lines things up."},
    {kBikeIcon, "Start somewhere else",
     "Press B or double-click: the bike comes to the middle of the picture, and your next ride starts there."},
    {kOpenIcon, "Open a level", "You can change any level and save it as your own."},
    {kUploadIcon, "Share", "Sends a saved level to the level server."},
    {kClearIcon, "Begin again", "Throws away the ground and all things."},
};

constexpr Rect kPage = {HudWindow::kMargin, HudWindow::kTop, 592, 330};
constexpr float kStepHeight = 90, kTitleHeight = 28, kIconSize = 40, kTextLeft = 60, kTextWidth = 504;

} // namespace

void HelpWindow::Open() { GameState::EditToolC = true; }

void HelpWindow::Show(const ToolIcons& icons) {
    m_Window.Show(GameState::EditToolC, "How to make a level", [this, &icons] { Draw(icons); });
}

void HelpWindow::Draw(const ToolIcons& icons) {
    m_Scroll = GUI::BeginScrollArea(kPage, m_Scroll, {0, 0, kTextLeft + kTextWidth, kStepHeight * std::size(kSteps)});
    float top = 0;
    for (const Step& step : kSteps) {
        GUI::DrawImage({4, top + 8, kIconSize, kIconSize}, icons[step.icon]);
        GUI::Label({kTextLeft, top, kTextWidth, kTitleHeight}, step.title, Style("bold"));
        GUI::Label({kTextLeft, top + kTitleHeight, kTextWidth, kStepHeight - kTitleHeight}, step.text,
                   Style("paragraph"));
        top += kStepHeight;
    }
    GUI::EndScrollArea();
}
