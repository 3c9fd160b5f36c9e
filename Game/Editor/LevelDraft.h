// What the editor shows, saved or not. A file beside the folders of levels follows it change by change, so that it is
// on the screen again the next time, however the editor was left. It is written beside the frames.
#pragma once

#include "Game/Levels/LevelStore.h"

namespace LevelDraft {

struct Draft {
    LevelStore level;             ///< under the name that it was going to have
    bool hasLandscape = true;     ///< else it is a drawn line
    std::string ownFileName = {}; ///< see EditedLevel::GetOwnFileName
    std::string savedTrack = {};  ///< the digest of what its file held; empty without one, and from earlier versions
    bool isNameTyped = false;     ///< else the game has proposed it

    bool IsSaved() const { return level.GetTrackDigest() == savedTrack; }
};

void Keep(Draft draft);
void Forget();
/// Also of an earlier run.
std::optional<Draft> Read();
/// Waits until the file is as it was last asked for.
void Finish();

} // namespace LevelDraft
