#pragma once

#include "Platform/SystemViews.h"

namespace Nuvak {

/// A web page over the game, with a button to close it, for plug-ins. Whoever shows it may pause the game: closing
/// always lets it go on.
class WebViewController : private SystemWebView::Observer {
public:
    WebViewController() = default;
    ~WebViewController() override { Remove(); }
    WebViewController(const WebViewController&) = delete;
    WebViewController& operator=(const WebViewController&) = delete;

    /// Only web addresses are loaded. On a system without a web view it reports that, and closes.
    void Load(const std::string& url);
    void Close() override;

private:
    void DidFailLoad(const std::string& error) override;
    void Remove();

    bool m_IsShown = false;
};

} // namespace Nuvak
