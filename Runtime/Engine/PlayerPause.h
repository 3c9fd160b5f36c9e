// While the player is paused it takes events and runs no frames.
#pragma once

namespace Nuvak {

enum PlayerPauseState {
    kPlayerRunning = 0,
    kPlayerPausedQuietly = 1, ///< something covers the game for a while; scripts hear only that it goes on
    kPlayerPaused = 2,
};

PlayerPauseState GetPlayerPauseState();
/// Scripts get "OnApplicationPause". A pause can't become a quiet one, and there is none before the game has started.
void PausePlayer(PlayerPauseState state);
/// The user turns to something else, or comes back. Saves the preferences too, since the game may never go on.
void ShellSetPaused(bool isPaused);

} // namespace Nuvak
