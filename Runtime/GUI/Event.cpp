#include "Runtime/GUI/Event.h"

#include "Platform/KeyCodes.h"
#include "Runtime/GUI/GUIState.h"
#include "Runtime/Input/KeyboardInput.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <bit>

namespace Nuvak {

namespace {

constexpr std::string_view kModifierPrefixes = "#^&%"; // in the order of their bits

struct KeyName {
    std::string_view name;
    int keyCode;
};

// Beside the names that keys have everywhere.
constexpr KeyName kShortKeyNames[] = {{"[=]", kKeyPadEquals}, {"[equals]", kKeyPadEquals}, {"[enter]", kKeyPadEnter},
                                      {"pgup", kKeyPageUp},   {"pgdown", kKeyPageDown},    {"esc", kKeyEscape},
                                      {"[esc]", kKeyEscape}};

int FindKeyCode(std::string_view name) {
    if (name.size() == 1) return static_cast<uint8_t>(name.front());
    const auto shortName = std::ranges::find(kShortKeyNames, name, &KeyName::name);
    return shortName != std::end(kShortKeyNames) ? shortName->keyCode : LookUpKeyCode(name);
}

char32_t GetKeyCharacter(int keyCode) {
    constexpr std::string_view kKeyPad = "0123456789./*-+\n=";
    if (keyCode >= kKeyPad0 && keyCode <= kKeyPadEquals) return kKeyPad[keyCode - kKeyPad0];
    if (keyCode == kKeyReturn) return '\n';
    return keyCode >= kKeySpace && keyCode < kKeyDelete ? keyCode : 0;
}

} // namespace

Event& Event::GetCurrent() { return GetGUIPass().event; }

Event Event::ParseKeyEvent(std::string_view description) {
    Event event{{.type = kKeyDownEvent}};
    if (description.empty()) return event;
    for (; !description.empty(); description.remove_prefix(1)) {
        const size_t bit = kModifierPrefixes.find(description.front());
        if (bit == kModifierPrefixes.npos) break;
        event.modifiers |= 1 << bit;
    }

    const std::string name = ToLowerCopy(std::string(description));
    event.keyCode = FindKeyCode(name);
    if (event.keyCode == kKeyNone) ReportMessage("Unable to find a key name that matches to " + name);
    if (name.size() > 1 || event.modifiers == 0) event.character = GetKeyCharacter(event.keyCode);
    if (IsFunctionKey(event.keyCode)) event.modifiers |= kFunctionKeyModifier;
    return event;
}

InputEventType Event::GetType() const {
    const GUIPass* const pass = FindGUIPass();
    if (!pass || this != &pass->event) return type;
    if (!pass->look.isEnabled)
        return type == kRepaintEvent || type == kLayoutEvent || type == kUsedEvent ? type : kIgnoredEvent;
    const bool needsPointer =
        type == kMouseDownEvent || type == kMouseUpEvent || type == kDragOverEvent || type == kDropEvent;
    return needsPointer && !pass->clip.IsPointerInside() ? kIgnoredEvent : type;
}

InputEventType Event::GetTypeForControl(int controlID) const {
    const GUIState& state = GetGUIState();
    if (state.hotControl == 0) return GetType();
    if (type >= kRepaintEvent) return type;
    if (!state.pass.look.isEnabled) return kIgnoredEvent;
    if (state.pass.clip.IsPointerInside() || state.hotControl == controlID) return type;
    return type >= kKeyDownEvent && state.focus.GetControl() == controlID ? type : kIgnoredEvent;
}

bool Event::IsKey() const { return GetType() == kKeyDownEvent || GetType() == kKeyUpEvent; }
bool Event::IsMouse() const { return GetType() <= kMouseDragEvent; }

bool Event::operator==(const Event& other) const {
    if (this == &other) return true;
    if (GetType() != other.GetType() || modifiers != other.modifiers) return false;
    return IsKey() ? keyCode == other.keyCode : IsMouse() && mousePosition == other.mousePosition;
}

int Event::GetHashCode() const {
    uint32_t hash = 1;
    if (IsKey()) hash = static_cast<uint16_t>(keyCode);
    if (IsMouse()) hash = std::bit_cast<uint32_t>(mousePosition.x) ^ std::bit_cast<uint32_t>(mousePosition.y) << 2;
    return static_cast<int>(hash * 37) | modifiers;
}

std::string Event::ToString() const {
    const std::string name(GetEventTypeName(GetType()));
    if (IsKey())
        return FormatString("Event: %s   Character: %u   Modifiers: %d   KeyCode: %s", name.c_str(),
                            static_cast<unsigned>(character), modifiers, KeyCodeToName(keyCode).c_str());
    if (IsMouse())
        return FormatString("Event: %s   Position: (%.1f, %.1f)   Modifiers: %d", name.c_str(), mousePosition.x,
                            mousePosition.y, modifiers);
    return name;
}

std::string_view GetEventTypeName(InputEventType type) {
    constexpr std::string_view kNames[] = {"MouseDown", "MouseUp", "MouseMove", "MouseDrag", "KeyDown",
                                           "KeyUp",     "Scroll",  "Repaint",   "Layout",    "DragOver",
                                           "Drop",      "Ignored", "Used"};
    return kNames[type];
}

} // namespace Nuvak
