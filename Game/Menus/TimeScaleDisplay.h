#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Shows the mean number of frames in a real second in the GUIText of its game object.
class TimeScaleDisplay : public Script {
public:
    float UpdateInterval = 0.5f; ///< game seconds
    SCRIPT_FIELDS(UpdateInterval)

    void Start() { m_TimeLeft = UpdateInterval; }
    void Update();

private:
    float m_Accumulated = 0;
    int m_FrameCount = 0;
    float m_TimeLeft = 0;
};
