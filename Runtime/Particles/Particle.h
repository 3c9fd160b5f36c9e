// A particle effect is up to four components on one game object. The emitter owns the particles and drives the others
// once a frame: the animator ages and moves them, the collider bounces them off the world, the renderer draws them.
// This is what they share.
#pragma once

#include "Runtime/Math/AABB.h"
#include "Runtime/Math/Color.h"
#include "Runtime/Math/Random.h"

#include <vector>

namespace Nuvak {

/// Its position and velocity are in the space of the world or, without any scale, in that of the emitter.
struct Particle {
    Vector3f position;
    Vector3f velocity;
    float size = 0;
    float rotation = 0; ///< radians
    float angularVelocity = 0;
    float energy = 0; ///< the seconds that it has left
    float startEnergy = 0;
    ColorRGBA32 color = {255, 255, 255, 255};
};

/// In no lasting order: the last takes the place of one that dies.
using ParticleArray = std::vector<Particle>;

inline void KillParticle(ParticleArray& particles, size_t index) {
    particles[index] = particles.back();
    particles.pop_back();
}

/// How far the particles of an emitter reach.
struct ParticleBounds {
    MinMaxAABB positions;
    float largestSize = 0;

    void Encapsulate(const Particle& particle) {
        positions.Encapsulate(particle.position);
        largestSize = std::max(largestSize, particle.size);
    }
};

/// What the other components know of the emitter.
struct ParticleEmitterInfo {
    ParticleBounds bounds;
    bool useWorldSpace = true;
    bool hasEmitted = false; ///< since the game object became active
    bool emitOn = false;
};

/// The random numbers of all particles. They start anew with every level, so that it looks the same each time.
struct ParticleRandom {
    RandomGenerator forces{2};
    RandomGenerator ellipsoids{3};
    RandomGenerator meshes{4};
    RandomGenerator counts{5};
};

inline ParticleRandom& GetParticleRandom() {
    static ParticleRandom random;
    return random;
}

/// The whole part of a number, from 0 to a limit. 0 for what is no number.
inline unsigned ToCount(float value, unsigned limit) {
    return value > 0 ? static_cast<unsigned>(std::min(value, static_cast<float>(limit))) : 0;
}

} // namespace Nuvak
