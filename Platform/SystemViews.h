// What a phone can lay over the game: a movie, a web page, and banners from two sources. A desktop has none of them.
// Whoever has one to offer derives from its class here, and it is the system's for as long as that object lives.
//
// All calls in both directions belong to the main thread. Rectangles are in points of the upright screen.
#pragma once

#include "Runtime/Math/Color.h"
#include "Runtime/Math/Rectf.h"

#include <array>
#include <memory>
#include <string>

namespace Nuvak {

template <class Service> class SystemService {
public:
    /// Null when the system has none.
    static Service* Get() { return static_cast<Service*>(s_Current); }

    SystemService() { s_Current = this; }
    virtual ~SystemService() { s_Current = nullptr; }
    SystemService(const SystemService&) = delete;
    SystemService& operator=(const SystemService&) = delete;

private:
    static inline SystemService* s_Current = nullptr;
};

struct MovieSettings {
    ColorRGBAf backgroundColor = {0, 0, 0, 1};
    int controlMode = 0, scalingMode = 0; ///< as the movie player numbers them
    bool cancelOnTouch = false;
};

/// A pinch doesn't enlarge the movie.
class SystemMoviePlayer : public SystemService<SystemMoviePlayer> {
public:
    struct Observer {
        virtual ~Observer() = default;
        /// The error is empty when it can be played.
        virtual void MoviePreloadDidFinish(const std::string& error) = 0;
        /// Also when the user has left the full screen.
        virtual void MoviePlayBackDidFinish() = 0;
    };

    virtual void Load(const std::string& url, const MovieSettings& settings, Observer& observer) = 0;
    virtual void Play() = 0;
    /// The observer hears nothing more.
    virtual void Close() = 0;
};

class SystemWebView : public SystemService<SystemWebView> {
public:
    struct Observer {
        virtual ~Observer() = default;
        virtual void DidFailLoad(const std::string& error) = 0;
        /// The button was pressed.
        virtual void Close() = 0;
    };
    struct Layout {
        Rectf page, button;
        std::string buttonTitle;
    };

    /// With the status bar, until Remove.
    virtual void Show(const Layout& layout, Observer& observer) = 0;
    virtual void LoadAddress(const std::string& url) = 0;
    virtual void LoadHTML(const std::string& html) = 0;
    virtual void Remove() = 0;
};

/// Where and how a banner lies.
struct BannerView {
    Rectf frame;
    std::array<float, 4> transform = {1, 0, 0, 1}; ///< a, b, c, d of a turn
    float alpha = 1;
    bool isHidden = false;
};

class BannerSource {
public:
    struct Delegate {
        virtual ~Delegate() = default;
        virtual void DidLoadAd() {}
        virtual void DidFailToReceiveAd(const std::string& /*error*/) {}
        /// The user has touched the banner, and what it opens covers the screen.
        virtual void ActionWillBegin() = 0;
        virtual void ActionDidFinish() = 0;
        virtual std::string GetPublisherKey(int /*request*/) { return {}; }
    };
    /// Made at the first use, and told of all that happens.
    std::unique_ptr<Delegate> delegate;

    virtual ~BannerSource() = default;
    virtual void CreateBanner() = 0;
    /// It slides there when `isAnimated`.
    virtual void Place(const BannerView& view, bool isAnimated) = 0;
};

/// The system's own banners, which come and go as it has some.
class SystemBanners : public BannerSource, public SystemService<SystemBanners> {
public:
    virtual void DestroyBanner() = 0;
    virtual void SetContentSize(bool isLandscape) = 0;
};

/// The client of an advertising network, whose banner stays.
class NetworkBanners : public BannerSource, public SystemService<NetworkBanners> {
public:
    virtual void Start() = 0;
    virtual void SetRefreshTime(double seconds) = 0;
    virtual void SetRefreshing(bool isRefreshing) = 0;
    virtual void LogEvent(int levelFlag, const std::string& process, const std::string& event,
                          const std::string& description, bool stop) = 0;
};

} // namespace Nuvak
