#include "Runtime/Input/KeyboardInput.h"

#include "Runtime/Input/InputEvent.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Input/OnScreenKeyboard.h"
#include "Runtime/Utilities/Unicode.h"

namespace Nuvak {

/// Of the keys whose characters don't come as text.
static char32_t GetControlCharacter(int keyCode) {
    if (keyCode == kKeyReturn || keyCode == kKeyPadEnter) return '\n';
    return keyCode == kKeyTab ? '\t' : 0;
}

void KeyboardInput::TakeKey(int keyCode, bool isPressed, InputManager& input, InputEventQueue& events) {
    if (keyCode <= kKeyNone || keyCode >= kKeyCodeCount) return;
    if (keyCode >= kMouseButton0) return input.SetKeyState(keyCode, isPressed); // not on the keyboard: it types nothing
    const bool isTyping = input.GetTextFieldInput() || GetOnScreenKeyboard().IsOpen();
    m_HeldKeys[keyCode] = isPressed;
    m_TypedKeys[keyCode] = isPressed && (isTyping || m_TypedKeys[keyCode]);
    if (!m_TypedKeys[keyCode]) input.SetKeyState(keyCode, isPressed);

    events.SetHeldModifiers(GetModifiers());
    events.Push({.type = isPressed ? kKeyDownEvent : kKeyUpEvent,
                 .modifiers = IsFunctionKey(keyCode) ? kFunctionKeyModifier : 0,
                 .character = isPressed ? GetControlCharacter(keyCode) : 0,
                 .keyCode = keyCode});
}

void KeyboardInput::TakeText(std::string_view text, InputEventQueue& events) {
    std::u32string characters;
    DecodeUTF8(text, characters);
    for (const char32_t character : characters) events.Push({.type = kKeyDownEvent, .character = character});
}

int KeyboardInput::GetModifiers() const {
    const auto held = [&](int left, int right, int modifier) {
        return m_HeldKeys[left] || m_HeldKeys[right] ? modifier : 0;
    };
    return held(kKeyLeftShift, kKeyRightShift, kShiftModifier) | held(kKeyLeftCtrl, kKeyRightCtrl, kControlModifier) |
           held(kKeyLeftAlt, kKeyRightAlt, kAltModifier) | held(kKeyLeftSuper, kKeyRightSuper, kCommandModifier);
}

} // namespace Nuvak
