#pragma once

#include "Platform/KeyCodes.h"

#include <bitset>

namespace Nuvak {

class InputEventQueue;
class InputManager;

/// Hands keys and typed text to the GUI, and the keys to the game as well unless the user is typing.
class KeyboardInput {
public:
    void TakeKey(int keyCode, bool isPressed, InputManager& input, InputEventQueue& events);
    /// Each character becomes the press of a key without a code.
    static void TakeText(std::string_view text, InputEventQueue& events);

private:
    int GetModifiers() const;

    std::bitset<kKeyCodeCount> m_HeldKeys;
    std::bitset<kKeyCodeCount> m_TypedKeys; // held since the user typed: Escape leaves a field, and doesn't end a ride
};

/// Whether a key moves or removes, and prints nothing: the arrows, Home, Backspace, F1 and their like.
constexpr bool IsFunctionKey(int keyCode) {
    return keyCode == kKeyBackspace || keyCode == kKeyDelete || (keyCode >= kKeyUp && keyCode < kKeyNumLock);
}

} // namespace Nuvak
