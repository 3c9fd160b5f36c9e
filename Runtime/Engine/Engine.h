#pragma once

namespace Nuvak {

/// Makes the classes, messages and tags known, which every program needs that has engine objects. Does it once.
void InitializeEngine();

/// Destroys all objects: the scene first, whose scripts hear of it, then assets, managers last.
void CleanupAllObjects();

} // namespace Nuvak
