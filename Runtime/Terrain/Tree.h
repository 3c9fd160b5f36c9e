#pragma once

#include "Runtime/BaseClasses/GameObject.h"

namespace Nuvak {

/// Marks the prefab of a tree.
class Tree : public Component {
    DECLARE_CLASS(Tree, Component)
public:
    int GetSupportedMessages() override { return kWantsWillRenderObject; }
};

} // namespace Nuvak
