// Scripts that ask for banners, and turn them and the picture with the device. No scene of the game has one.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Hears when the system's banner comes and goes. While that is there, the network's is hidden.
class AdEventReceiver : public Script {
public:
    /// What it calls its game object, so that the plug-in finds it.
    static constexpr std::string_view kName = "AdManager";
    using AdShownHandler = std::function<void(bool isVisible)>;

    static inline bool AdVisible = false;
    static inline std::vector<std::pair<const void*, AdShownHandler>> AdShown; ///< with their owners
    SCRIPT_STATICS(AdVisible, AdShown)

    static void AddAdShown(const void* owner, AdShownHandler handler) {
        AdShown.emplace_back(owner, std::move(handler));
    }
    static void RemoveAdShown(const void* owner);

    void Awake() { GetGameObject().SetName(kName); }
    void adViewDidShow(const std::string& isVisible);
};

/// For the system's banner.
class AdBannerController : public Script {
public:
    bool BannerOnBottom = true;
    bool KeepObject = true;        ///< else its game object goes once the banner is made
    bool KeepAcrossLevels = false; ///< and log when the banner comes and goes
    bool AllowLandscape = true, AllowPortrait = false;
    SCRIPT_FIELDS(BannerOnBottom, KeepObject, KeepAcrossLevels, AllowLandscape, AllowPortrait)

    void Start();
    void Update();
    void OnDestroy() { AdEventReceiver::RemoveAdShown(this); }

private:
    static void OnAdShown(bool isVisible);
};

/// For the network's banner.
class MobclixBannerController : public Script {
public:
    bool BannerOnBottom = true;
    bool KeepObject = true; ///< else its game object goes once the banner is made
    bool Landscape = true;  ///< or else portrait
    float RefreshTime = 30; ///< seconds
    SCRIPT_FIELDS(BannerOnBottom, KeepObject, Landscape, RefreshTime)

    void Start();
    void Update();
};
