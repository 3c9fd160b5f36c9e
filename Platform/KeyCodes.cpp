#include "Platform/KeyCodes.h"

#include "Runtime/Utilities/Text.h"
#include "Runtime/Utilities/Unicode.h"

#include <array>
#include <unordered_map>

namespace Nuvak {

namespace {

struct NamedKey {
    KeyCode code;
    const char* name;
};

constexpr NamedKey kNamedKeys[] = {
    {kKeyBackspace, "backspace"},
    {kKeyTab, "tab"},
    {kKeyClear, "clear"},
    {kKeyReturn, "return"},
    {kKeyPause, "pause"},
    {kKeyEscape, "escape"},
    {kKeySpace, "space"},
    {kKeyDelete, "delete"},
    {kKeyPadPeriod, "[.]"},
    {kKeyPadDivide, "[/]"},
    {kKeyPadMultiply, "[*]"},
    {kKeyPadMinus, "[-]"},
    {kKeyPadPlus, "[+]"},
    {kKeyPadEnter, "enter"},
    {kKeyPadEquals, "equals"},
    {kKeyUp, "up"},
    {kKeyDown, "down"},
    {kKeyRight, "right"},
    {kKeyLeft, "left"},
    {kKeyInsert, "insert"},
    {kKeyHome, "home"},
    {kKeyEnd, "end"},
    {kKeyPageUp, "page up"},
    {kKeyPageDown, "page down"},
    {kKeyNumLock, "numlock"},
    {kKeyCapsLock, "caps lock"},
    {kKeyScrollLock, "scroll lock"},
    {kKeyRightShift, "right shift"},
    {kKeyLeftShift, "left shift"},
    {kKeyRightCtrl, "right ctrl"},
    {kKeyLeftCtrl, "left ctrl"},
    {kKeyRightAlt, "right alt"},
    {kKeyLeftAlt, "left alt"},
    {kKeyRightCmd, "right cmd"},
    {kKeyLeftCmd, "left cmd"},
    {kKeyLeftSuper, "left super"},
    {kKeyRightSuper, "right super"},
    {kKeyAltGr, "alt gr"},
    {kKeyCompose, "compose"},
    {kKeyHelp, "help"},
    {kKeyPrintScreen, "print screen"},
    {kKeySysReq, "sys req"},
    {kKeyBreak, "break"},
    {kKeyMenu, "menu"},
    {kKeyPower, "power"},
    {kKeyEuro, "euro"},
    {kKeyUndo, "undo"},
};

constexpr int kFirstWorldKey = 160; // from here to kKeyPad0 codes are those of characters

struct KeyNameTables {
    std::array<std::string, kKeyCodeCount> names; // by code
    std::unordered_map<std::string_view, int> codes;

    KeyNameTables();
};

KeyNameTables::KeyNameTables() {
    for (int code = '!'; code <= 'z'; ++code)
        if (code != '%' && !(code >= 'A' && code <= 'Z')) names[code] = static_cast<char>(code);
    for (int i = 0; kFirstWorldKey + i < kKeyPad0; ++i) names[kFirstWorldKey + i] = FormatString("world %d", i);
    for (int i = 0; i < 10; ++i) names[kKeyPad0 + i] = FormatString("[%d]", i);
    for (int i = 0; i < 15; ++i) names[kKeyF1 + i] = FormatString("f%d", i + 1);
    for (int i = 0; i < 7; ++i) names[kMouseButton0 + i] = FormatString("mouse %d", i);
    for (int i = 0; i < 20; ++i) names[kJoystickButton0 + i] = FormatString("joystick button %d", i);
    for (int i = 20; i < 200; ++i) names[kJoystickButton0 + i] = FormatString("joystick %d button %d", i / 20, i % 20);
    for (const NamedKey& key : kNamedKeys) names[key.code] = key.name;

    for (int code = 0; code < kKeyCodeCount; ++code)
        if (!names[code].empty()) codes.emplace(names[code], code);
}

/// Made on first use.
const KeyNameTables& GetKeyNameTables() {
    static const KeyNameTables tables;
    return tables;
}

} // namespace

int LookUpKeyCode(std::string_view name) {
    const auto& codes = GetKeyNameTables().codes;
    const auto found = codes.find(name);
    return found != codes.end() ? found->second : 0;
}

const std::string& KeyCodeToName(int code) {
    const auto& names = GetKeyNameTables().names;
    return names[code > 0 && code < kKeyCodeCount ? code : 0];
}

std::string KeyCodeToLabel(int code) {
    std::string label = KeyCodeToName(code);
    const auto character = static_cast<char32_t>(code);
    if (code >= kFirstWorldKey && code < kKeyPad0) EncodeUTF8({&character, 1}, label);
    return label;
}

} // namespace Nuvak
