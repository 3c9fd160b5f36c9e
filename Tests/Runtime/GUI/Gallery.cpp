#include "Tests/Runtime/GUI/Gallery.h"

void Gallery::Draw() {
    GUI::Box({5, 5, 790, 590});
    if (Event::GetCurrent().type == kRepaintEvent) DrawStates();
    DrawControls();
    DrawScrollAreas();
    DrawLaidOut();
    windows[0] = GUI::Window(
        0, windows[0], [this](int id) { DrawWindow(id); }, "In front");
    windows[1] = GUI::Window(
        1, windows[1], [this](int id) { DrawWindow(id); }, "Behind");
}

void Gallery::DrawStates() const {
    const std::pair<const char*, GUIControlFlags> states[] = {{"normal", {}},
                                                              {"hover", {.isHover = true}},
                                                              {"active", {true, true}},
                                                              {"on", {.on = true}},
                                                              {"both", {.isHover = true, .on = true}},
                                                              {"focus", {.hasKeyboardFocus = true}},
                                                              {"off", {}}};
    const GUISkin& skin = GUI::GetSkin();
    for (float x = 16; const auto& [caption, flags] : states) {
        const GUI::EnabledScope enabled(caption != std::string_view("off"));
        skin.button.Draw({x, 16, 102, 40}, caption, flags);
        skin.toggle.Draw({x, 62, 102, 28}, "a", flags);
        skin.textField.Draw({x, 96, 72, 40}, caption, flags);
        skin.horizontalSliderThumb.Draw({x + 78, 104, 24, 24}, {}, flags);
        x += 111;
    }
}

void Gallery::DrawControls() {
    clicks += GUI::Button({16.4f, 146.3f, 140, 40}, {"Icon", icon});
    clicks += GUI::HoldButton({166, 146, 90, 40}, "Cut off at both ends");
    isOn = GUI::Toggle({266, 152, 140, 28}, isOn, "Toggle");
    choice = GUI::ButtonStrip({16, 196, 380, 40}, choice, {"One", "Two", "Three"});
    level = GUI::HSlider({16, 246, 180, 24}, level, 0, 1);
    scrolled = GUI::HScrollbar({216, 248, 180, 20}, scrolled, 30, 0, 100);
    level = GUI::VSlider({406, 146, 24, 124}, level, 1, 0);
    GUI::TextField({16, 280, 180, 40}, name);
    GUI::MaskedTextField({216, 280, 180, 40}, secret);
    GUI::MultilineField({16, 330, 250, 95}, story);
    if (icon) GUI::DrawImage({276, 330, 60, 40}, icon, ImageScaleMode::ScaleToFit);
    if (icon) GUI::DrawImage({340, 330, 60, 40}, icon, ImageScaleMode::ScaleAndCrop);

    GUIUtility::RotateAroundPivot(-15, {330, 400});
    GUI::BeginGroup({285, 385, 100, 34});
    GUI::Button({0, 0, 130, 34}, "Turned and cut");
    GUI::EndGroup();
    GUI::SetMatrix({});
}

void Gallery::DrawScrollAreas() {
    outerScroll = GUI::BeginScrollArea({450, 146, 330, 170}, outerScroll, {0, 0, 300, 300});
    clicks += GUI::Button({0, 0, 300, 40}, "Outer");
    innerScroll = GUI::BeginScrollArea({20, 50, 220, 110}, innerScroll, {0, 0, 330, 140});
    choice = GUI::ButtonGrid({0, 0, 330, 140}, choice, {"Crate", "Plank", "Beam", "Ramp", "Kicker", "Block", icon}, 3);
    GUI::EndScrollArea();
    clicks += GUI::Button({0, 165, 300, 40}, "Below");
    GUI::EndScrollArea();
}

void Gallery::DrawLaidOut() {
    using namespace GUIAutoLayout;
    const GUISkin& skin = GUI::GetSkin();
    BeginArea({16, 440, 400, 140}, skin.box);
    BeginRow();
    GUI::Label(GetRect("Name:", skin.label, {Width(80)}), "Name:");
    GUI::TextField(GetRect(name, skin.textField), name);
    EndGroup();
    FlexibleSpace();
    BeginRow();
    for (const char* caption : {"Save", "Don't save", "Back"})
        clicks += GUI::Button(GetRect(caption, skin.button), caption);
    EndGroup();
    EndGroup();
}

void Gallery::DrawWindow(int id) {
    GUI::Label({16, 50, 300, 30}, id ? "Ends at the edge of its window" : "Can be dragged");
    clicks += GUI::Button({16, 110, 100, 40}, "OK");
    GUI::WindowDragArea();
}
