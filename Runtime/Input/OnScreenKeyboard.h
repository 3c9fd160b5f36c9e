#pragma once

#include <string>

namespace Nuvak {

/// A text that a script asks the user for. A phone shows keys on its screen for that; here the GUI shows a bar with a
/// text field, which the real keys write into. While it is open, no key reaches the game.
class OnScreenKeyboard {
public:
    struct Request {
        std::string text;
        std::string placeholder = {}; ///< shows while the text is empty
        bool isMultiline = false;
        bool isSecure = false; ///< the text is hidden
    };

    /// Replaces a text that is still being typed.
    void Open(Request request) {
        m_Request = std::move(request);
        m_State = kOpen;
    }
    void Close() {
        if (IsOpen()) m_State = kDone;
    }

    bool IsOpen() const { return m_State == kOpen; }
    /// The user, or the game, is through with the text.
    bool IsDone() const { return m_State == kDone; }
    const std::string& GetText() const { return m_Request.text; }
    Request& GetRequest() { return m_Request; }

private:
    Request m_Request;
    enum { kUnused, kOpen, kDone } m_State = kUnused;
};

OnScreenKeyboard& GetOnScreenKeyboard();

} // namespace Nuvak
