#pragma once

#include "Platform/SystemServices.h"
#include "Runtime/Loading/PreloadManager.h"

#include <string_view>

struct LoadLevelOptions {
    bool additive = false;     ///< its objects join the scene instead of replacing it
    bool inBackground = false; ///< frames go on while it is read; else the next frame begins with it
};

namespace Application {

/// Asks for a level; nothing changes in this frame. A coroutine can wait for the answer. Null, and an error in the log,
/// when there is no such level.
std::shared_ptr<AsyncOperation> LoadLevel(std::string_view name, LoadLevelOptions options = {});
std::shared_ptr<AsyncOperation> LoadLevel(int index, LoadLevelOptions options = {});
bool GetIsLoadingLevel();
LoadingPriority GetBackgroundLoadingPriority();
void SetBackgroundLoadingPriority(LoadingPriority priority);

/// Of the last level that replaced the scene.
std::string GetLoadedLevelName();
int GetLevelCount();

/// The game ends after this frame, unless somebody takes it back.
void Quit();
void CancelQuit();

/// Never more than 30, which the game is made for.
int GetTargetFrameRate();
void SetTargetFrameRate(int framesPerSecond);
/// Whether the game goes on while the user does something else.
bool GetRunInBackground();
void SetRunInBackground(bool runInBackground);

/// Saves the next frame that is shown as a PNG file in the user's documents.
void CaptureScreenshot(const std::string& fileName);

/// Shows a page of http or https in the user's browser. False when none was started.
bool OpenURL(const std::string& address);

/// 8 is a phone, where players steer by touches, not keys.
int GetPlatform();
/// A number of the list in SystemServices.cpp.
int GetSystemLanguage();
NetworkReachability GetInternetReachability();

std::string GetDataPath();
/// For what the user would miss.
std::string GetPersistentDataPath();
/// For what can be fetched or computed again.
std::string GetTemporaryCachePath();

} // namespace Application
