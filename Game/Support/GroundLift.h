#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Puts a loose body that was placed in the ground on top of it, as a ride begins.
void LiftOutOfGround(Transform& body);
