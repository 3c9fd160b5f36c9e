#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Keeps a flat picture parallel to the screen, so that a disc stays round even in a corner of a wide view.
class FacingCamera : public Script {
public:
    void LateUpdate();
};
