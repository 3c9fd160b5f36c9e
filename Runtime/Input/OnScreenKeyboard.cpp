#include "Runtime/Input/OnScreenKeyboard.h"

#include "Platform/DesktopEvents.h"
#include "Platform/KeyCodes.h"

#include <utility>

namespace {

void RemoveLastCharacter(std::string& text) {
    const auto isInsideCharacter = [](char byte) { return (byte & 0xC0) == 0x80; };
    while (!text.empty() && isInsideCharacter(text.back())) text.pop_back();
    if (!text.empty()) text.pop_back();
}

} // namespace

void OnScreenKeyboard::Open(std::string text, bool isMultiline) {
    m_Text = std::move(text);
    m_IsMultiline = isMultiline;
    m_IsOpen = true;
    m_IsDone = false;
    SetTextInput(true);
}

void OnScreenKeyboard::Close() {
    if (!m_IsOpen) return;
    m_IsOpen = false;
    m_IsDone = true;
    SetTextInput(false);
}

void OnScreenKeyboard::Type(std::string_view text) {
    if (m_IsOpen) m_Text += text;
}

bool OnScreenKeyboard::TakeKey(int keyCode, bool isPressed) {
    if (!isPressed) {
        if (keyCode == m_HeldKey) m_HeldKey = kKeyNone;
        return false;
    }
    if (!m_IsOpen) return keyCode == m_HeldKey;

    m_HeldKey = keyCode;
    const bool isReturn = keyCode == kKeyReturn || keyCode == kKeyPadEnter;
    if (keyCode == kKeyBackspace)
        RemoveLastCharacter(m_Text);
    else if (isReturn && m_IsMultiline)
        Type("\n");
    else if (isReturn || keyCode == kKeyEscape)
        Close();
    return true;
}

OnScreenKeyboard& GetOnScreenKeyboard() {
    static OnScreenKeyboard keyboard;
    return keyboard;
}
