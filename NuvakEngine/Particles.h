// What scripts include to steer particle effects.
#pragma once

#include "Runtime/Particles/EllipsoidParticleEmitter.h"
#include "Runtime/Particles/ParticleAnimator.h"
#include "Runtime/Particles/ParticleRenderer.h"
