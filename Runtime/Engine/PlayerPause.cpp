#include "Runtime/Engine/PlayerPause.h"

#include "Platform/PlayerPrefs.h"
#include "Runtime/Audio/AudioManager.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Settings/BuildSettings.h"
#include "Runtime/Settings/TimeManager.h"

namespace Nuvak {

static PlayerPauseState s_State = kPlayerRunning;

PlayerPauseState GetPlayerPauseState() { return s_State; }

void PausePlayer(PlayerPauseState state) {
    if (state == s_State || (s_State == kPlayerPaused && state == kPlayerPausedQuietly)) return;
    if (!GetManager<BuildSettings>()) return;
    s_State = state;
    GetTimeManager().MarkResumed();
    GetAudioManager().SetPause(state != kPlayerRunning);
    if (state != kPlayerPausedQuietly) BroadcastToActiveGameObjects("OnApplicationPause", state == kPlayerPaused);
}

void ShellSetPaused(bool isPaused) {
    PausePlayer(isPaused ? kPlayerPaused : kPlayerRunning);
    PlayerPrefs::Flush();
}

void ForgetPlayerPause() { s_State = kPlayerRunning; }

} // namespace Nuvak
