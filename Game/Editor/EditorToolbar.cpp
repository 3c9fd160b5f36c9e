#include "Game/Editor/EditorToolbar.h"

#include "Game/Editor/Callout.h"
#include "Game/Editor/EditorPointer.h"
#include "Game/Editor/ThingSelection.h"
#include "Game/GameState.h"
#include "Game/Levels/SkinStyle.h"

namespace {

constexpr float kCell = ThingPalette::kCellSize, kSideMargin = 20, kTopMargin = 15, kGroupGap = 5;
constexpr std::pair<Tool, Tool> kGroups[] = {
    {Tool::Save, Tool::Clear}, {Tool::Fix, Tool::Scale}, {Tool::Scenery, Tool::Help}};

struct ToolLook {
    ToolIcon icon;
    std::string_view tip;
    bool isEnabled = true;
    bool isOn = false;

    /// The first need that isn't met takes the tip's place.
    ToolLook Needs(bool isMet, std::string_view otherwise) const {
        return isMet || !isEnabled ? *this : ToolLook{icon, otherwise, false};
    }
};

ToolLook DescribeThingTool(Tool tool) {
    const Ref<EditableObject> thing = ThingSelection::GetFirst();
    const auto needsThing = [&](const ToolLook& look) { return look.Needs(thing != nullptr, "Click a thing first"); };
    if (tool == Tool::Fix) {
        const bool isFixed = thing && !thing->Dynamic;
        return needsThing(isFixed ? ToolLook{kFixedIcon, "Fixed: let it loose", true, true}
                                  : ToolLook{kFixIcon, "Loose: fix it in place"})
            .Needs(GameState::Selection.size() == 1, "One thing at a time")
            .Needs(thing && !thing->StartsFixed, "This is always fixed");
    }
    if (tool == Tool::Scale)
        return needsThing({kScaleIcon, "Big or small"}).Needs(thing && !thing->Stretchable, "Pull its ends instead");
    return needsThing({EditorPointer::IsShiftHeld() ? kRotateBackIcon : kRotateIcon, "Turn (Shift: the other way)"})
        .Needs(thing && thing->Rotatable, "This can't be turned")
        .Needs(thing && thing->IsRotationFree(), "Lift it off the ground to turn it");
}

ToolLook Describe(Tool tool, const EditedLevel& level) {
    const auto needsGround = [](const ToolLook& look) {
        return look.Needs(GameState::OutlineFinished, "Draw the ground first");
    };
    const auto needsLandscape = [&](const ToolLook& look) {
        return needsGround(look).Needs(level.HasLandscape(), "Choose a landscape first");
    };
    switch (tool) {
    case Tool::Save: return needsLandscape({kSaveIcon, "Save", true, GameState::SaveWindowOpen});
    case Tool::Open: return {kOpenIcon, "Open a level", true, GameState::LevelListOpen};
    case Tool::Upload:
        return ToolLook{kUploadIcon, "Share"}
            .Needs(level.IsUploadReady(), "Save the level to share it")
            .Needs(!level.IsCrowded(), LevelStore::kCrowded);
    case Tool::Clear: return {kClearIcon, "Begin again"};
    case Tool::Scenery:
        return needsGround(level.HasLandscape() ? ToolLook{kSceneryIcon, "Next landscape"}
                                                : ToolLook{kSceneryIcon, "Choose a landscape", true, true});
    case Tool::Ride:
        return needsLandscape({kRideIcon, "Test ride", true, true})
            .Needs(!GameState::IsToolWindowOpen(), "Close the window first")
            .Needs(!level.IsCrowded(), LevelStore::kCrowded);
    case Tool::Help: return {kHelpIcon, "Help", true, GameState::HelpOpen};
    default: return DescribeThingTool(tool);
    }
}

bool OpensWindow(Tool tool) { return tool == Tool::Save || tool == Tool::Open || tool == Tool::Help; }

bool ToolButton(Tool tool, const ToolLook& look, const ToolIcons& icons) {
    const Rect place = EditorToolbar::GetPlace(tool);
    ShowTip(place, look.tip);
    const GUI::EnabledScope enabled(look.isEnabled);
    // Whoever double-clicks wants the window: what closes it is another control.
    if (OpensWindow(tool) && !look.isOn) return GUI::Button(place, icons[look.icon], Style("tab"));
    return GUI::Toggle(place, look.isOn, icons[look.icon], Style("tab")) != look.isOn;
}

} // namespace

Rect EditorToolbar::GetPlace(Tool tool) {
    const auto cellsFrom = [tool](Tool other) { return kCell * static_cast<float>(int(tool) - int(other)); };
    const float lastLeft = static_cast<float>(Screen::GetWidth()) - kSideMargin - kCell;
    const float left = tool <= Tool::Clear ? kSideMargin + cellsFrom(Tool::Save)
                                           : lastLeft + cellsFrom(Tool::Help) - (tool <= Tool::Scale ? kGroupGap : 0);
    return {left, EditorPointer::GetToolbarTop() + kTopMargin, kCell, kCell};
}

Rect EditorToolbar::GetPalettePlace() {
    const Rect before = GetPlace(Tool::Clear);
    const float left = before.MaxX() + 3 * kGroupGap;
    return {left, before.y, GetPlace(Tool::Fix).x - 3 * kGroupGap - left, ThingPalette::kHeight};
}

std::optional<Tool> EditorToolbar::Draw(const EditedLevel& level, const ToolIcons& icons) {
    GUI::Box({-kOverhang, EditorPointer::GetToolbarTop(), static_cast<float>(Screen::GetWidth()) + 2 * kOverhang,
              EditorPointer::kToolbarHeight + kOverhang});
    std::optional<Tool> pressed;
    for (const auto& [first, last] : kGroups) {
        Rect well = GetPlace(first);
        well.width = GetPlace(last).MaxX() - well.x;
        GUI::Box(well, {}, Style("well"));
    }
    // Windows come last: when one opens in place of another, all buttons between theirs would be new ones.
    for (const bool opensWindow : {false, true})
        for (Tool tool = Tool::Save; tool <= Tool::Help; tool = Tool(int(tool) + 1))
            if (OpensWindow(tool) == opensWindow && ToolButton(tool, Describe(tool, level), icons)) pressed = tool;
    m_Palette.Draw(GetPalettePlace(), level);
    return pressed;
}
