// The lists of levels in GameState, from the files in their folders.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

namespace LevelFileList {

/// The shown names of the levels in a folder of LevelStore, sorted. Makes the folder, so that levels can be put in.
ScriptArray<std::string> List(int kind);

/// Fills all three lists, and finds the chosen level in its own.
void Refresh();
/// Finds the chosen level in its list; the index is 0 when it isn't there.
void SelectLevelFile();
/// Chooses the level after the chosen one, or the first after the last, in the landscape that it was drawn for.
void SelectNext();
bool IsLastChosen();

} // namespace LevelFileList
