// Work that hasn't been saved. A file beside the folders of levels follows it change by change, so that it is on the
// screen again the next time, however the editor was left.
#pragma once

#include "Game/Levels/LevelStore.h"

namespace LevelDraft {

void Keep(LevelStore level);
void Forget();
std::optional<LevelStore> Read();

} // namespace LevelDraft
