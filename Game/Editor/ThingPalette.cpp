#include "Game/Editor/ThingPalette.h"

#include "Game/Editor/Callout.h"
#include "Game/GameState.h"
#include "Game/Levels/SkinStyle.h"
#include "Game/Levels/ThingKinds.h"

namespace {

constexpr float kRowLength = ThingPalette::kCellSize * kThingKinds.size();

bool IsLevelFull() { return GameState::PlacedWeight >= GameState::kMostWeight; }

bool MayPlace(const EditedLevel& level) {
    return level.HasLandscape() && !IsLevelFull() && GameState::IsEditorAtWork();
}

/// The cells' part of the palette.
Rect GetRow(const Rect& place) {
    return {place.x, place.y, Mathf::Min(place.width, kRowLength), ThingPalette::kCellSize};
}

} // namespace

/// The press is taken here, where it came down: a quick hand has left the cell before the GUI hears of it.
void ThingPalette::Update(const Rect& place, EditedLevel& level) {
    if (Input::GetTouchCount() != 1) return m_Finger.reset();
    const Touch touch = Input::GetTouch(0);
    const Vector2 way = {touch.deltaPosition.x, -touch.deltaPosition.y};
    const Vector2 pointer = {touch.position.x, static_cast<float>(Screen::GetHeight()) - touch.position.y};
    if (const std::optional<int> kind = FindCell(place, pointer - way); kind && touch.phase == kTouchBegan) {
        m_Finger = touch.fingerID;
        if (MayPlace(level)) level.PlaceObjectAtPointer(*kind);
    }
    if (!FindCell(place, pointer)) m_Finger.reset();
    if (touch.fingerID == m_Finger && Mathf::Abs(way.x) > Mathf::Abs(way.y)) // upwards it carries a thing
        m_Scroll.x = Mathf::Clamp(m_Scroll.x - way.x, 0, kRowLength - GetRow(place).width);
}

std::optional<int> ThingPalette::FindCell(const Rect& place, Vector2 point) const {
    if (!GetRow(place).Contains(point.x, point.y)) return std::nullopt;
    return Mathf::Clamp(Mathf::FloorToInteger((point.x - place.x + m_Scroll.x) / kCellSize), 0, kThingKinds.size() - 1);
}

void ThingPalette::Draw(const Rect& place, const EditedLevel& level) {
    ShowCellTip(place, level);
    GUI::Box(GetRow(place), {}, Style("well"));

    const GUI::EnabledScope enabled(MayPlace(level));
    m_Scroll = GUI::BeginScrollArea(place, m_Scroll, {0, 0, kRowLength, kCellSize});
    Rect cell = {0, 0, kCellSize, kCellSize};
    for (const ThingAssets& thing : level.Builder->Things) {
        GUI::HoldButton(cell, thing.Icon, Style("tab"));
        cell.x += kCellSize;
    }
    GUI::EndScrollArea();
}

void ThingPalette::ShowCellTip(const Rect& place, const EditedLevel& level) const {
    if (!level.HasLandscape()) return ShowTip(place, "Things need a ground and a landscape");
    if (IsLevelFull()) return ShowTip(place, "The level is full");
    const std::optional<int> kind = FindCell(place, Event::GetCurrent().mousePosition);
    if (!kind) return;
    const ThingKind& thing = kThingKinds[static_cast<size_t>(*kind)];
    ShowTip({place.x + kCellSize * static_cast<float>(*kind) - m_Scroll.x, place.y, kCellSize, kCellSize},
            std::string(thing.name).append(": ").append(thing.deed));
}
