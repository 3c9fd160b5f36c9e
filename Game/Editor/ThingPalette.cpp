#include "Game/Editor/ThingPalette.h"

#include "Game/Editor/Callout.h"
#include "Game/Editor/EditorPointer.h"
#include "Game/Editor/HudWindow.h"
#include "Game/GameState.h"
#include "Game/Levels/ThingKinds.h"

namespace {

constexpr float kRowWidth = ThingPalette::kCellSize * kThingKinds.size();

bool IsLevelFull() { return GameState::ObjectCounter >= GameState::HudSetting; }

} // namespace

void ThingPalette::FollowFinger(const Rect& place) {
    if (Input::GetTouchCount() == 0) m_Finger.reset();
    for (int i = 0; i < Input::GetTouchCount(); ++i) {
        const Touch touch = Input::GetTouch(i);
        const Rect row = {place.x, static_cast<float>(Screen::GetHeight()) - place.y - kCellSize, place.width,
                          kCellSize};
        const bool isInside = row.Contains(touch.position.x, touch.position.y);
        if (touch.phase == kTouchBegan && isInside) m_Finger = touch.fingerID;
        if (touch.fingerID != m_Finger) continue;
        if (!isInside) m_Finger.reset();
        // A finger that goes upwards carries a thing.
        if (isInside && Mathf::Abs(touch.deltaPosition.x) > Mathf::Abs(touch.deltaPosition.y))
            m_Scroll.x = Mathf::Clamp(m_Scroll.x - touch.deltaPosition.x, 0, Mathf::Max(kRowWidth - place.width, 0));
    }
}

void ThingPalette::Draw(const Rect& place, EditedLevel& level) {
    const ScriptArray<Ref<Texture>>& icons = level.Builder->IconTextures;
    const Rect row = {place.x, place.y, Mathf::Min(place.width, kRowWidth), kCellSize};
    ShowCellTip(row, level);
    GUI::Box(row, {}, HudStyle("well"));

    const GUI::EnabledScope enabled(level.HasLandscape() && !IsLevelFull() && !GameState::IsToolWindowOpen());
    m_Scroll = GUI::BeginScrollArea(place, m_Scroll, {0, 0, kRowWidth, kCellSize});
    for (int kind = 0; kind < icons.GetLength(); ++kind) {
        const Rect cell = {kCellSize * static_cast<float>(kind), 0, kCellSize, kCellSize};
        if (GUI::HoldButton(cell, icons[kind], HudStyle("tab")) && EditorPointer::IsHeld() && !GameState::LevelModified)
            level.PlaceObjectAtPointer(kind);
    }
    GUI::EndScrollArea();
}

void ThingPalette::ShowCellTip(const Rect& row, const EditedLevel& level) const {
    if (!level.HasLandscape()) return ShowTip(row, "Things need a ground and a landscape");
    if (IsLevelFull()) return ShowTip(row, "The level is full");
    const Vector2 pointer = Event::GetCurrent().mousePosition;
    if (!row.Contains(pointer.x, pointer.y)) return;
    const float cell =
        Mathf::Clamp(Mathf::Floor((pointer.x - row.x + m_Scroll.x) / kCellSize), 0, kThingKinds.size() - 1);
    ShowTip({row.x + cell * kCellSize - m_Scroll.x, row.y, kCellSize, kCellSize},
            std::string(kThingKinds[static_cast<size_t>(cell)].name) + ": pull it onto the track");
}
