#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// The parts below it come apart when one is pulled hard. A fall loads their joints more than any pull does, so these
/// can break only while a finger pulls.
class Ragdoll : public Script {
public:
    float HardPull = 110; ///< how far a finger is then ahead of what it holds
    float BreakForce = 2500;
    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    /// Null for what is no part of one.
    static Ref<Ragdoll> Of(Component& part);

    /// In each frame of a pull.
    void FeelPull(float distance) { m_IsPulledHard |= distance > HardPull; }

    void LateUpdate();

private:
    bool m_IsPulledHard = false;
    bool m_CanBreak = false;
};
