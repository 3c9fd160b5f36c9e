// Banners from sources that the test plays, on a phone's screen.

#include "Game/Online/Banners/BannerPlugins.h"
#include "Game/Online/Banners/BannerScripts.h"
#include "Platform/SystemViews.h"
#include "Runtime/Engine/PlayerPause.h"
#include "Tests/PlayerFixture.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::StartsWith;

namespace {

template <class Source> struct Watched : Source {
    BannerView view;
    int created = 0;

    void CreateBanner() override { ++created; }
    void Place(const BannerView& newView, bool) override { view = newView; }
};

struct System : Watched<SystemBanners> {
    void DestroyBanner() override {}
    void SetContentSize(bool) override {}
};

struct Network : Watched<NetworkBanners> {
    bool isRefreshing = false;
    double refreshTime = 0;
    std::vector<int> loggedFlags;

    void Start() override {}
    void SetRefreshTime(double seconds) override { refreshTime = seconds; }
    void SetRefreshing(bool refreshes) override { isRefreshing = refreshes; }
    void LogEvent(int flag, const std::string&, const std::string&, const std::string&, bool) override {
        loggedFlags.push_back(flag);
    }
};

class Banners : public PlayerFixture {
protected:
    void Start(const std::string& components) {
        StartPlayer("BuildSettings: {levels: [Levels/First]}\n"
                    "PlayerSettings: {defaultScreenWidth: 320, defaultScreenHeight: 480}\n"
                    "--- # Levels/First\nobjects: [Ads: {components: [" +
                    components + "]}]\n");
        RunFrames();
    }

    static constexpr const char* kAll =
        "AdEventReceiver, AdBannerController: {KeepAcrossLevels: true}, MobclixBannerController";
    const ReportedMessages m_Reported;
};

} // namespace

TEST_F(Banners, WithoutASourceNothingHappens) {
    Start(kAll);
    RunFrames(3);
    EXPECT_THAT(m_Reported.messages, testing::IsEmpty());
}

TEST_F(Banners, SlideInAtTheBottomOfThePictureHoweverItIsTurned) {
    struct Case {
        int orientation;
        Rectf outside, inside;
    };
    const Case kCases[] = {
        {1, {0, 480, 320, 50}, {0, 430, 320, 50}},
        {2, {0, -50, 320, 50}, {0, 0, 320, 50}},
        {3, {-32, 0, 32, 480}, {0, 0, 32, 480}},
        {4, {320, 0, 32, 480}, {288, 0, 32, 480}},
    };
    System system;
    Start("");
    AdBinding::CreateAdBanner(true);
    AdBinding::CreateAdBanner(true);
    for (const auto& [orientation, outside, inside] : kCases) {
        AdBinding::RotateToOrientation(orientation);
        AdBinding::RotateToOrientation(9);
        EXPECT_EQ(system.view.frame, outside) << orientation;
        system.delegate->DidLoadAd();
        EXPECT_EQ(system.view.frame, inside) << orientation;
        system.delegate->DidFailToReceiveAd("None left");
    }
    EXPECT_EQ(system.created, 2) << "Once more when it first lies on its side";
}

TEST_F(Banners, OfTheSystemTakeThePlaceOfTheNetworksAndPauseTheGameWhenTouched) {
    System system;
    Network network;
    Start(kAll);
    EXPECT_EQ(network.view.frame, (Rectf{0, 80, 50, 320}));
    EXPECT_TRUE(!network.view.isHidden && network.isRefreshing && network.refreshTime == 30);

    system.delegate->DidLoadAd();
    RunFrames();
    EXPECT_TRUE(AdEventReceiver::AdVisible && network.view.isHidden && !network.isRefreshing);
    EXPECT_THAT(m_Reported.messages, ElementsAre(StartsWith("recreating"), "Ad shown: True"));

    system.delegate->ActionWillBegin();
    EXPECT_TRUE(system.view.alpha == 0 && GetPlayerPauseState() == kPlayerPaused);
    system.delegate->ActionDidFinish();
    EXPECT_TRUE(system.view.alpha == 1 && GetPlayerPauseState() == kPlayerRunning);

    for (const int level : {2, 5, -1}) MobclixBinding::LogEvent(level, nullptr, "Event", nullptr, false);
    EXPECT_THAT(network.loggedFlags, ElementsAre(4));
}
