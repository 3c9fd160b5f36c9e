#pragma once

#include "Runtime/BaseClasses/GameObject.h"

/// Marks the prefab of a tree.
class Tree : public Nuvak::Component {
    DECLARE_CLASS(Tree, Nuvak::Component)
public:
    int GetSupportedMessages() override { return kWantsWillRenderObject; }
};
