#pragma once

#include "Runtime/BaseClasses/Object.h"

#include <array>
#include <vector>

/// Awakes objects that came into being together in the order in which they rely on each other: assets and managers,
/// rigid bodies, all other game objects and components, terrain data, and scripts last. Within such a group the order
/// stays as it was. Objects that are destroyed meanwhile are left out.
class AwakeQueue {
public:
    void Add(const Object& object);
    void AwakeAll(AwakeMode mode);

private:
    std::array<std::vector<int>, 5> m_Groups; // instance IDs
};
