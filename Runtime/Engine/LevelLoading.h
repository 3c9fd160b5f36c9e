// What happens on the main thread when a level has been read: the old scene goes, objects that the game keeps stay, and
// the new scene awakes.
#pragma once

namespace Nuvak {

struct LevelLoad;

void FinishLevelLoad(const LevelLoad& level);

} // namespace Nuvak
