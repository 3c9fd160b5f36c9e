#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

/// A light piece of a thing. Once the bike has knocked it away it touches only the ground, or it might get under the
/// wheels later on and throw a rider who can't know why.
class YieldingPiece : public Script {
public:
    void Update();
    void OnCollisionEnter(Collision& collision);

private:
    std::optional<float> m_HitTime;
};
