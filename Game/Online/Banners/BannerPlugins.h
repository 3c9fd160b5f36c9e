// The plug-in functions of the banners, under the plain names that other code links to, and the calls that scripts have
// for them. Orientations go from 1 to 4 and levels of the log from 0 to 4; a call with another does nothing.
#pragma once

#include "NuvakEngine/Application.h"

using namespace Nuvak;

extern "C" {
void _iAdCreateAdBanner(bool onBottom);
void _iAdDestroyAdBanner();
void _iAdRotateToOrientation(int orientation);
void _iAdFireHideShowEvents(bool fire);

void _mobclixStart();
void _mobclixSetRefreshTime(float seconds);
void _mobclixShowBanner(bool onBottom);
void _mobclixHideBanner();
void _mobclixRotateToOrientation(int orientation);
/// A null text is an empty one.
void _mobclixLogEvent(int level, const char* process, const char* event, const char* description, bool stop);
}

/// Only the phone's player has plug-ins.
template <auto kFunction> constexpr auto kOnPhone = [](auto... arguments) {
    constexpr int kPhone = 8;
    if (Application::GetPlatform() == kPhone) kFunction(arguments...);
};

namespace AdBinding {
constexpr auto CreateAdBanner = kOnPhone<_iAdCreateAdBanner>;
constexpr auto DestroyAdBanner = kOnPhone<_iAdDestroyAdBanner>;
constexpr auto RotateToOrientation = kOnPhone<_iAdRotateToOrientation>;
constexpr auto FireHideShowEvents = kOnPhone<_iAdFireHideShowEvents>;
} // namespace AdBinding

namespace MobclixBinding {
constexpr auto StartMobclix = kOnPhone<_mobclixStart>;
constexpr auto SetRefreshTime = kOnPhone<_mobclixSetRefreshTime>;
constexpr auto ShowBanner = kOnPhone<_mobclixShowBanner>;
constexpr auto HideBanner = kOnPhone<_mobclixHideBanner>;
constexpr auto RotateToOrientation = kOnPhone<_mobclixRotateToOrientation>;
constexpr auto LogEvent = kOnPhone<_mobclixLogEvent>;
} // namespace MobclixBinding
