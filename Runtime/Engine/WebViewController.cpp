#include "Runtime/Engine/WebViewController.h"

#include "Runtime/Engine/PlayerPause.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/WebAddress.h"

#include <utility>

namespace Nuvak {

static std::string EscapeForHTML(std::string_view text) {
    std::string escaped;
    for (const char letter : text)
        escaped += letter == '<' ? "&lt;" : letter == '>' ? "&gt;" : letter == '&' ? "&amp;" : std::string{letter};
    return escaped;
}

void WebViewController::Load(const std::string& url) {
    SystemWebView* view = SystemWebView::Get();
    if (!view) {
        ReportMessage("This system has no web view.");
        return Close();
    }
    if (!std::exchange(m_IsShown, true))
        view->Show({.page = {0, 16, 320, 432}, .button = {0, 448, 320, 32}, .buttonTitle = "Close"}, *this);
    if (IsWebAddress(url))
        view->LoadAddress(url);
    else
        DidFailLoad("This is no web address: " + url);
}

void WebViewController::DidFailLoad(const std::string& error) {
    SystemWebView::Get()->LoadHTML("<html><center><font size=+5 color='red'>An error occurred:<br>" +
                                   EscapeForHTML(error) + "</font></center></html>");
}

void WebViewController::Close() {
    Remove();
    PausePlayer(kPlayerRunning);
}

void WebViewController::Remove() {
    if (std::exchange(m_IsShown, false) && SystemWebView::Get()) SystemWebView::Get()->Remove();
}

} // namespace Nuvak
