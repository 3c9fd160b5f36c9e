#pragma once

#include "Platform/SystemServices.h"
#include "Runtime/Loading/PreloadManager.h"

#include <string_view>

namespace Nuvak {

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
/// Levels don't trickle in: each that can be loaded is there whole.
bool CanStreamedLevelBeLoaded(int index);
bool CanStreamedLevelBeLoaded(std::string_view name);
float GetStreamProgressForLevel(int index);
float GetStreamProgressForLevel(std::string_view name);

/// The engine's version that the data was made with, as a number that grows with it.
uint32_t GetBuildNuvakVersion();
/// That number for a version such as "1.6.0".
uint32_t GetNumericNuvakVersion(const std::string& version);
/// Where a browser has fetched the game from, and what its page calls it. Empty, since none has.
std::string GetAbsoluteURL();
std::string GetSrcValue();

/// The game ends after this frame, unless somebody takes it back.
void Quit();
void CancelQuit();

/// Frames a second: 30, until a script asks for another number. A window shows no more than its display does.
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
/// For what the user would miss. Like the next, empty when the folder can't be made.
std::string GetPersistentDataPath();
/// For what can be fetched or computed again.
std::string GetTemporaryCachePath();

} // namespace Application

} // namespace Nuvak
