#include "Runtime/Engine/PlayerPause.h"

#include "Platform/PlayerPrefs.h"
#include "Runtime/Audio/AudioManager.h"
#include "Runtime/BaseClasses/GameObjectUtility.h"
#include "Runtime/Settings/BuildSettings.h"
#include "Runtime/Settings/TimeManager.h"
#include "Runtime/Utilities/PerPlayer.h"

namespace Nuvak {

static PlayerPauseState& GetState() {
    static PerPlayer<PlayerPauseState> state;
    return *state;
}

PlayerPauseState GetPlayerPauseState() { return GetState(); }

void PausePlayer(PlayerPauseState state) {
    PlayerPauseState& current = GetState();
    if (state == current || (current == kPlayerPaused && state == kPlayerPausedQuietly)) return;
    if (!GetManager<BuildSettings>()) return;
    current = state;
    GetTimeManager().MarkResumed();
    GetAudioManager().SetPause(state != kPlayerRunning);
    if (state != kPlayerPausedQuietly) BroadcastToActiveGameObjects("OnApplicationPause", state == kPlayerPaused);
}

void ShellSetPaused(bool isPaused) {
    PausePlayer(isPaused ? kPlayerPaused : kPlayerRunning);
    PlayerPrefs::Flush();
}

} // namespace Nuvak
