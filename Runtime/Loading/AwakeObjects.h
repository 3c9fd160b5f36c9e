#pragma once

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/Utilities/Prefetch.h"

#include <span>

namespace Nuvak {

/// Awakes objects that came into being together in the order in which they rely on each other: assets and managers,
/// rigid bodies, all other game objects and components, terrain data, and scripts last. Within such a group the order
/// stays as it is. Objects that are destroyed meanwhile are left out.
void AwakeObjects(std::span<const ObjectEntry> objects, AwakeMode mode);

/// Objects lie wherever there was room, and a plain loop over many of them mostly waits for memory. Asking for some of
/// them ahead halves its time.
inline void PrefetchObjectAhead(std::span<const ObjectEntry> objects, size_t index) {
    constexpr size_t kDistance = 40; // beyond the children that a father looks at
    constexpr size_t kUsualSize = 192;
    if (index + kDistance < objects.size()) Prefetch(objects[index + kDistance].object, kUsualSize);
}

} // namespace Nuvak
