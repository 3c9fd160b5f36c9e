#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Shows a level. The camera rests where it starts, and when nobody has touched the screen for a while it flies along
/// a path and back. A touch calls it home at once. Times are the game's seconds.
class CameraTour : public Script {
public:
    ScriptArray<Vector3> Path;
    float Speed = 40;
    float RestTime = 60;
    float Lag = 3; ///< how far it trails behind the path, which rounds the corners
    SCRIPT_FIELDS(Path, Speed, RestTime, Lag)

    void Start();
    void LateUpdate();

private:
    /// Where the path is after some way from home; nothing once it is back there.
    std::optional<Vector3> FindPointAt(float distance) const;

    Vector3 m_Home;
    Vector3 m_Lead; // trails behind the path, and the camera behind it
    float m_IdleTime = 0;
};
