// What the player asks of the bike: by fingers while one is down, by the axes otherwise.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

#include <vector>

struct BikeControls {
    float throttle = 0; ///< from -1, backwards, to 1
    float lean = 0;     ///< from -1, back, to 1
    float brake = 0;
    bool zoomOut = false;
};

/// Three areas stand along the bottom of the screen, each with an upper and a lower half. The half in which a finger
/// comes down counts until that finger is lifted, wherever it moves and however many bikes it rides meanwhile.
class ControlReader {
public:
    enum Area { kLeft, kRight, kCentre, kAreaCount };

    /// In pixels from the bottom left.
    static Rect GetArea(Area area);

    /// In every frame, whether or not anybody rides: so no finger comes down unseen.
    BikeControls Read();

private:
    struct Hold {
        int finger;
        Area area;  ///< kAreaCount for a finger beside them all
        float half; ///< 1 for the upper, -1 for the lower
    };

    void FollowFingers();
    static Hold Begin(const Touch& touch);
    /// 0 without a finger.
    float GetHalf(Area area) const;

    std::vector<Hold> m_Holds;
};
