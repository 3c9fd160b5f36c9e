#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

/// Knows the body of its object, and whether that is in a ride or in another scene. Nothing in the game has one.
class LevelSpecificBody : public Script {
public:
    Ref<Rigidbody> Body;
    Ref<Transform> BodyTransform;
    bool InGameScene = false;

    void Start();
};
