// Work that hasn't been saved. A file beside the folders of levels follows it change by change, so that it is on the
// screen again the next time, however the editor was left. It is written beside the frames.
#pragma once

#include "Game/Levels/LevelStore.h"

namespace LevelDraft {

struct Draft {
    LevelStore level;
    bool hasLandscape = true;     ///< else it is a drawn line
    std::string ownFileName = {}; ///< see EditedLevel::GetOwnFileName
};

void Keep(Draft draft);
void Forget();
std::optional<Draft> Read();
/// Waits until the file is as it was last asked for.
void Finish();

} // namespace LevelDraft
