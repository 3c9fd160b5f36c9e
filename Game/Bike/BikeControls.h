// What the player asks of the bike: by fingers while one is down, by the axes otherwise.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

#include <array>

struct BikeControls {
    float throttle = 0; ///< from -1, backwards, to 1
    float lean = 0;     ///< from -1, back, to 1
    float brake = 0;
    bool zoomOut = false;
};

/// Three areas stand along the bottom of the screen, each with an upper and a lower half. The half in which a finger
/// comes down counts until that finger is lifted, wherever it moves.
class ControlReader {
public:
    enum Area { kLeft, kRight, kCentre, kAreaCount };

    /// In pixels from the bottom left.
    static Rect GetArea(Area area);

    /// Once a frame.
    BikeControls Read();

private:
    struct Hold {
        int finger = 0;
        float half = 0; ///< 1 for the upper, -1 for the lower, 0 without a finger
    };

    void Follow(const Touch& touch);

    std::array<Hold, kAreaCount> m_Holds;
};
