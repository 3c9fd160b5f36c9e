// Frees the assets that nothing reaches any more, by marking and sweeping over the pointers that Transfer names.
#pragma once

#include <vector>

namespace Nuvak {

/// What stays: the managers, the scene's game objects, objects that aren't to be saved, what scripts hold, and all that
/// these point to. Not while the loading thread works or a script runs.
void GarbageCollectSharedAssets();

/// Frees objects that no active game object uses, without a word to anybody: components first, which may still look at
/// their game objects and assets, then game objects, then assets.
void UnloadObjects(const std::vector<int>& instanceIDs);

} // namespace Nuvak
