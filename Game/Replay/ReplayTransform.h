#pragma once

#include "Game/Replay/ReplayRecorder.h"
#include "NuvakEngine/Physics.h"

/// A pose in the world.
struct ReplayTransformFrame {
    Vector3 Position;
    Quaternion Rotation;
    float Time = 0;

    bool operator==(const ReplayTransformFrame&) const = default;
    static ReplayTransformFrame Blend(const ReplayTransformFrame& from, const ReplayTransformFrame& to, float share) {
        return {Lerp(from.Position, to.Position, share), Slerp(from.Rotation, to.Rotation, share)};
    }
};

/// Where an object was. Its body, if it has one, is kinematic during playback, and then flies on as it did before.
class ReplayTransform : public ReplaySampler<Transform, ReplayTransformFrame> {
public:
    void TakeOver() override;
    void Release() override;

private:
    /// Of a free body, which is a little ahead of its transform.
    struct Motion {
        Vector3 position;
        Quaternion rotation;
        Vector3 velocity, spin;
    };

    ReplayTransformFrame Sample() override;
    void Show(const ReplayTransformFrame& frame) override;

    // The live state. The pose is the local one, which comes back without rounding.
    Vector3 m_LocalPosition;
    Quaternion m_LocalRotation;
    std::optional<Motion> m_Motion;
};
