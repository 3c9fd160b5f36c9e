// Work that hasn't been saved when the editor is left or the game ends. It waits in a file beside the folders of
// levels, and is on the screen again the next time.
#pragma once

#include "Game/Levels/LevelStore.h"

namespace LevelDraft {

void Keep(LevelStore level);
void Forget();
std::optional<LevelStore> Read();

} // namespace LevelDraft
