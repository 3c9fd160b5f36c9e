#pragma once

#include "NuvakEngine/NuvakEngine.h"

class ExplosionController;

/// SCRIPT_FIELDS for a part: those that all parts have, and then its own.
#define EXPLOSION_PART_FIELDS(...)                                                                                     \
    SCRIPT_FIELDS(IsOn, FollowsController, Size, MinDelay, MaxDelay, Duration, TimeScale, Detail, Color, LocalOffset,  \
                  Force, DetailThreshold __VA_OPT__(, ) __VA_ARGS__)

/// One aspect of an explosion, such as its fire or its push. The ExplosionController beside it scales and fires it.
class ExplosionPart : public Script {
public:
    bool IsOn = true;
    bool FollowsController = true;
    float Size = 1; ///< scales places, particles, ranges and forces
    float MinDelay = 0, MaxDelay = 0;
    float Duration = 2;
    float TimeScale = 1; ///< multiplies the duration
    float Detail = 1;    ///< multiplies the counts of particles and pieces
    ColorRGBAf Color = ColorRGBAf::kWhite;
    Vector3 LocalOffset;
    Vector3 Force; ///< on particles
    float DetailThreshold = 0;
    EXPLOSION_PART_FIELDS()

    /// Once, before the first explosion.
    virtual void Prepare() {}
    /// Now, or after the delay.
    virtual void Explode() = 0;
    /// The settings of a part that the controller has added.
    virtual void RestoreDefaults() {}

    /// Keeps the part's own settings, which FollowController scales.
    void CaptureBaseValues();
    void FollowController();

    void Update();

protected:
    ExplosionController& GetController() const;
    bool HasEnoughDetail() const { return Detail >= DetailThreshold; }
    /// Draws a delay unless one is running. When this is true, Update calls Explode again at its end.
    bool MustWait();

    Ref<GameObject> CreateChild(std::string_view name) const;
    /// Offsets turn with the part but don't grow with it: a thing on the track is scaled some fifty times.
    void Place(Transform& child, const Vector3& offset) const;

private:
    struct {
        float size = 1, detail = 1;
        ColorRGBAf color = ColorRGBAf::kWhite;
    } m_Base;
    bool m_IsWaiting = false;
    float m_DelayLeft = 0;
};
