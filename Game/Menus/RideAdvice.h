#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Notices a ride that leads nowhere although the rider is still on his bike, and says what to do about it.
class RideAdvice {
public:
    /// Once a frame.
    void Update();
    /// Empty while all is well.
    std::string_view GetText() const;

private:
    Ref<GameObject> m_Bike;
    bool m_IsBehindStart = false;
    bool m_HasSetOff = false;
    float m_Mark = -kInfinity; ///< the x of the last headway
    float m_SecondsWithoutHeadway = 0;
};
