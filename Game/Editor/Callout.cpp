#include "Game/Editor/Callout.h"

#include "Game/Editor/EditorPointer.h"
#include "Game/Levels/SkinStyle.h"
#include "Game/Support/LevelPointer.h"

constexpr float kHeight = 40, kPadding = 14, kGap = 8;

void DrawCallout(Vector2 foot, std::string_view text, const GUIStyle& panel) {
    if (Event::GetCurrent().type != kRepaintEvent) return;
    const GUIStyle& label = Style("centered");
    const float width = label.CalcSize(text).x + 2 * kPadding;
    const float left = Mathf::Clamp(foot.x - width / 2, kGap, static_cast<float>(Screen::GetWidth()) - kGap - width);
    const Rect place = {Mathf::Round(left), Mathf::Round(foot.y - kGap - kHeight), width, kHeight};
    panel.Draw(place, {});
    label.Draw(place, text);
}

void ShowTip(const Rect& place, std::string_view text) {
    const Vector2 pointer = Event::GetCurrent().mousePosition;
    if (!place.Contains(pointer.x, pointer.y) || LevelPointer::IsHeld()) return;
    DrawCallout({place.x + place.width / 2, EditorPointer::GetToolbarTop()}, text, GUI::GetSkin().box);
}
