#pragma once

#include "Runtime/Input/OnScreenKeyboard.h"

namespace Nuvak {

/// A text that the player types. There is one at a time, and it stays open when this is let go of.
class iPhoneKeyboard {
public:
    /// None: it has no text and is never done.
    iPhoneKeyboard() = default;

    /// Real keys have no types and no autocorrection.
    static iPhoneKeyboard Show(std::string text, bool isMultiline = false, bool isSecure = false,
                               std::string placeholder = {}) {
        GetOnScreenKeyboard().Open({std::move(text), std::move(placeholder), isMultiline, isSecure});
        return iPhoneKeyboard(GetOnScreenKeyboard());
    }

    explicit operator bool() const { return m_Keyboard; }
    /// What has been typed so far.
    std::string GetText() const { return m_Keyboard ? m_Keyboard->GetText() : ""; }
    bool GetDone() const { return m_Keyboard && m_Keyboard->IsDone(); }

private:
    explicit iPhoneKeyboard(const OnScreenKeyboard& keyboard) : m_Keyboard(&keyboard) {}

    const OnScreenKeyboard* m_Keyboard = nullptr;
};

} // namespace Nuvak
