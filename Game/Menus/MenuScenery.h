#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// What lies behind a menu: a few hills in the chosen landscape, before which its game object, the camera, drifts to
/// and fro. Now and then its audio source plays a bird's call.
class MenuScenery : public Script {
public:
    Ref<Transform> StartMarker, EndMarker;
    float DriftWidth = 0; ///< to either side
    float DriftTime = 1;  ///< game seconds for there and back
    SCRIPT_FIELDS(StartMarker, EndMarker, DriftWidth, DriftTime)

    void Start();
    void Update();

private:
    Coroutine CallNowAndThen();

    int m_ShownLandscape = -1;
    Vector3 m_Home;
};
