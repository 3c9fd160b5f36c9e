// The managers of the project, stored in front of the first level: that of slot i under the path ID i + 1. Slots whose
// classes this program doesn't have are passed over.
#pragma once

#include <string>

namespace Nuvak {

class GameManager;

/// Loads those that the window and the device ask. The answer is empty, or says what is wrong.
std::string PreloadGlobalManagers(const std::string& path);

/// Loads all others, and makes those that the file doesn't have. The answer is empty, or says what is wrong.
std::string PlayerLoadGlobalManagers(const std::string& path);

/// Makes a manager with its default values.
GameManager* CreateGameManager(int classID);

/// Puts each level manager in memory into its slot, and makes those that are missing.
void FillLevelManagerSlots();

} // namespace Nuvak
