#pragma once

#include <string>
#include <string_view>

/// The text that the user is typing. A phone shows keys on its screen for that; here the real ones write, and whoever
/// asked for the text shows it. While it is open, no key reaches the game.
class OnScreenKeyboard {
public:
    /// Replaces a text that is still being typed. Only a text of several lines can hold line breaks.
    void Open(std::string text, bool isMultiline);
    void Close();

    bool IsOpen() const { return m_IsOpen; }
    /// The user, or the game, is through with the text.
    bool IsDone() const { return m_IsDone; }
    const std::string& GetText() const { return m_Text; }

    void Type(std::string_view text);
    /// Backspace takes the last character back, Return ends a single line, Escape any text. False for keys that are the
    /// game's.
    bool TakeKey(int keyCode, bool isPressed);

private:
    std::string m_Text;
    bool m_IsMultiline = false;
    bool m_IsOpen = false;
    bool m_IsDone = false;
    int m_HeldKey = 0; // the last one taken: until it is let go of, it doesn't reach the game either
};

OnScreenKeyboard& GetOnScreenKeyboard();
