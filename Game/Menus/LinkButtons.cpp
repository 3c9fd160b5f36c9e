#include "Game/Menus/LinkButtons.h"

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "Game/Levels/SkinStyle.h"
#include "Game/Menus/MenuLayout.h"
#include "Game/Menus/PreferencesLoader.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr int kPageCount = 3;
constexpr float kPageTime = 12; ///< real seconds
constexpr char kText[] = "Ride from flag to flag over short, tricky tracks, then draw your own in the editor.\n\n"
                         "To swap levels, send a friend your files, and put theirs beside them:\n";

} // namespace

Coroutine LinkButtons::Start() {
    m_Text = kText + LevelStore::GetFolder(LevelStore::kOwn);
    while (true) {
        co_yield WaitForSeconds(kPageTime * Time::GetTimeScale());
        m_Page = (m_Page + 1) % kPageCount;
    }
}

void LinkButtons::OnGUI() {
    UseLandscapeSkin(Skins);
    // In a small window the menu stands further left.
    BeginPanel(Rect(Screen::GetWidth() / 2 - 344, MenuLayout::GetMiddle().y - 268, 688, 572));
    GUI::Label({144, 12, 400, 48}, "Ridgeline Rider", Style("large"));
    GUI::Label({144, 56, 400, 28}, "Version " + std::string(PreferencesLoader::StartText), Style("centered"));
    DrawPage();
    DrawText();
    LinkButton(408, "Website", WebsiteAddress);
    LinkButton(472, "Support", SupportAddress);
    GUI::EndGroup();
}

void LinkButtons::DrawPage() const {
    const Rect place = {24, 100, 640, 288};
    GUI::Box(place, {}, Style("well"));
    if (m_Page == 1)
        GUI::Label(place, "Ride it. Draw it. Pass it on.", Style("large"));
    else
        GUI::DrawImage(place, m_Page == 0 ? ImageA : ImageB);
}

void LinkButtons::DrawText() const {
    const bool hasLinks = !WebsiteAddress.empty() || !SupportAddress.empty();
    GUI::Label({24, 404, hasLinks ? 484.0f : 640, 164}, m_Text, Style("paragraph"));
}

/// When no browser can be started, the page tells the address instead.
void LinkButtons::LinkButton(float y, std::string_view caption, const std::string& address) {
    if (address.empty() || !GUI::Button({524, y, 140, 52}, caption)) return;
    if (!Application::OpenURL(address)) m_Text = "No browser could be started. The address is\n" + address;
}

IMPLEMENT_SCRIPT(LinkButtons)
