#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Goes on to the ride after its own scene has shown for a frame. No scene of the game has one.
class LevelLoader : public Script {
public:
    Coroutine Start();
};
