// Ctrl-C, `kill` and a terminal that closes ask the game to end in order, with its preferences saved. Whoever leaves
// `player | less` only doesn't want to read on.
#pragma once

namespace Nuvak {

/// From now on these signals are only noted. A second Ctrl-C or `kill` ends the program at once, in case it hangs.
void CatchEndSignals();
/// Whether one has come since the last call.
bool TakeEndSignal();

} // namespace Nuvak
