#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// The areas at the sides of the screen where fingers steer. They show from the first touch of the landscape on, since
/// who rides with the keys needs none, and say what they do until that ride ends.
class TouchAreas {
public:
    /// Late in every frame of a ride.
    void Update();
    /// In "OnGUI".
    void Draw(const Texture* image) const;

private:
    enum class Look { Hidden, Named, Plain };
    Look m_Look = Look::Hidden;
};
