#include "Game/Editor/HelpWindow.h"

#include "Game/Editor/StaticTextHolder.h"
#include "Game/GameState.h"

namespace {

/// One for each step of the text, which are three lines each.
constexpr ToolIcon kIcons[] = {kPencilIcon, kSceneryIcon, kThingIcon,   kRideIcon, kSaveIcon, kZoomIcon,   kRotateIcon,
                               kScaleIcon,  kFixIcon,     kSeveralIcon, kBikeIcon, kOpenIcon, kUploadIcon, kClearIcon};
static_assert(std::ranges::count(StaticTextHolder::Text, '\n') == 3 * std::size(kIcons));

constexpr Rect kPage = {HudWindow::kMargin, HudWindow::kTop, 592, 330};
constexpr float kStepHeight = 90, kTitleHeight = 28, kIconSize = 40, kTextLeft = 60, kTextWidth = 504;

} // namespace

void HelpWindow::Open() { GameState::HelpOpen = true; }

void HelpWindow::Show(const ToolIcons& icons) {
    m_Window.Show(GameState::HelpOpen, "How to make a level", [this, &icons] { Draw(icons); });
}

void HelpWindow::Draw(const ToolIcons& icons) {
    m_Scroll = GUI::BeginScrollArea(kPage, m_Scroll, {0, 0, kTextLeft + kTextWidth, kStepHeight * std::size(kIcons)});
    std::string_view rest = StaticTextHolder::Text;
    const auto takeUntil = [&rest](std::string_view end) {
        const std::string_view taken = rest.substr(0, rest.find(end));
        rest.remove_prefix(taken.size() + end.size());
        return taken;
    };
    float top = 0;
    for (const ToolIcon icon : kIcons) {
        GUI::DrawImage({4, top + 8, kIconSize, kIconSize}, icons[icon]);
        GUI::Label({kTextLeft, top, kTextWidth, kTitleHeight}, takeUntil("\n"), Style("bold"));
        GUI::Label({kTextLeft, top + kTitleHeight, kTextWidth, kStepHeight - kTitleHeight}, takeUntil("\n\n"),
                   Style("paragraph"));
        top += kStepHeight;
    }
    GUI::EndScrollArea();
}
