// What happens on the main thread when a level has been read: the old scene goes, objects that the game keeps stay, and
// the new scene awakes.
#pragma once

#include <span>
#include <string>

/// The first level: there is no old scene.
void FinishFirstLevelLoad(const std::string& levelPath, std::span<const int> managerIDs);

/// A level that replaces the scene.
void LoadLevelObjects(int levelIndex, const std::string& levelPath, std::span<const int> managerIDs);

/// A level whose objects join the scene.
void FinishAdditiveLevelLoad(const std::string& levelPath);
