// Turns particles into quads in the space of a camera, which looks down its negative z axis.
#pragma once

#include "Runtime/GfxDevice/VertexChannels.h"
#include "Runtime/Math/Rectf.h"
#include "Runtime/Particles/Particle.h"

#include <span>

namespace Nuvak {

/// From the middle of a square of size 1 to its corners.
inline constexpr float kHalfDiagonal = 0.70710677f;

enum class ParticleRenderMode : int {
    Billboard = 0,
    StretchAhead = 1,    ///< from the particle to where it goes
    SortedBillboard = 2, ///< the farthest are drawn first
    Stretch = 3,         ///< from the particle to where it came from
    HorizontalBillboard = 4,
    VerticalBillboard = 5, ///< upright, and turned towards the camera
};

/// A texture as a grid of pictures that a particle shows one after the other, from the top left row by row.
struct UVAnimation {
    int xTile = 1, yTile = 1;
    float cycles = 1; ///< in a particle's life

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(xTile, "x Tile");
        transfer.Transfer(yTile, "y Tile");
        transfer.Transfer(cycles, "cycles");
    }

    Rectf GetTile(const Particle& particle) const;
};

/// How an effect wants its particles drawn.
struct ParticleStyle {
    ParticleRenderMode mode = ParticleRenderMode::Billboard;
    float lengthScale = 2;   ///< a stretched quad is so many times the particle's size long,
    float velocityScale = 0; ///< and longer by what it travels in so many seconds
    UVAnimation uvAnimation;

    bool IsStretched() const { return mode == ParticleRenderMode::StretchAhead || mode == ParticleRenderMode::Stretch; }
    /// From a particle to the far end of its stretched quad.
    Vector3f GetStretch(const Vector3f& velocity, float size) const;
};

/// The camera, as it is seen from the space that the particles move in.
struct ParticleView {
    Matrix4x4f toCamera;
    Vector3f forward;
    Vector3f velocity; ///< what doesn't count when particles are stretched
    /// No quad is larger than the first and the second times its distance together.
    float maxSize = kInfinity, maxSizePerDistance = 0;
};

struct ParticleVertex {
    static constexpr uint32_t kChannels = ChannelMask(kChannelVertex, kChannelNormal, kChannelColor, kChannelTexCoord0);

    Vector3f position;
    Vector3f normal;
    ColorRGBA32 color;
    Vector2f uv;
};
static_assert(sizeof(ParticleVertex) == GetVertexStride(ParticleVertex::kChannels));

/// Particles at the same distance keep their order.
void SortFarToNear(ParticleArray& particles, const Matrix4x4f& toCamera);

/// Writes four vertices for each particle, from the top left of its picture clockwise.
void BuildParticleQuads(std::span<const Particle> particles, const ParticleStyle& style, const ParticleView& view,
                        ParticleVertex* vertices);

} // namespace Nuvak
