// Every key, mouse button and joystick button has a code from 1 to 529 and, mostly, a name: "a", "left shift", "[7]",
// "mouse 0", "joystick 2 button 11". Scripts, axes and recorded events use the names.
//
// A player chooses a key of his own in "OnGUI". Preferences keep its name, and LookUpKeyCode gives it back:
//
//     const Event& event = Event::GetCurrent();
//     if (m_IsChoosing && event.type == kKeyDownEvent && event.keyCode != kKeyNone) {
//         m_JumpKey = event.keyCode; // for Input::GetKeyDown
//         PlayerPrefs::SetString("Jump", KeyCodeToName(m_JumpKey));
//     }
//     GUI::Label({20, 20, 200, 24}, "Jump: " + KeyCodeToLabel(m_JumpKey));
#pragma once

#include <string>
#include <string_view>

namespace Nuvak {

/// Printable characters have their own code, in lower case.
enum KeyCode {
    kKeyNone,
    kKeyBackspace = 8,
    kKeyTab,
    kKeyClear = 12,
    kKeyReturn,
    kKeyPause = 19,
    kKeyEscape = 27,
    kKeySpace = 32,
    kKeyDelete = 127,
    kKeyPad0 = 256,
    kKeyPadPeriod = 266,
    kKeyPadDivide,
    kKeyPadMultiply,
    kKeyPadMinus,
    kKeyPadPlus,
    kKeyPadEnter,
    kKeyPadEquals,
    kKeyUp,
    kKeyDown,
    kKeyRight,
    kKeyLeft,
    kKeyInsert,
    kKeyHome,
    kKeyEnd,
    kKeyPageUp,
    kKeyPageDown,
    kKeyF1,
    kKeyNumLock = 300,
    kKeyCapsLock,
    kKeyScrollLock,
    kKeyRightShift,
    kKeyLeftShift,
    kKeyRightCtrl,
    kKeyLeftCtrl,
    kKeyRightAlt,
    kKeyLeftAlt,
    kKeyRightCmd,
    kKeyLeftCmd,
    kKeyLeftSuper,
    kKeyRightSuper,
    kKeyAltGr,
    kKeyCompose,
    kKeyHelp,
    kKeyPrintScreen,
    kKeySysReq,
    kKeyBreak,
    kKeyMenu,
    kKeyPower,
    kKeyEuro,
    kKeyUndo,
    kMouseButton0,
    kJoystickButton0 = 330,
    kKeyCodeCount = 530,
};

/// The code of exactly this name, 0 when there is none.
int LookUpKeyCode(std::string_view name);

/// Empty for a code without a name.
const std::string& KeyCodeToName(int code);
/// For the player's eyes: the name, but the character itself for those beyond English, such as "ö" for "world 86".
std::string KeyCodeToLabel(int code);

} // namespace Nuvak
