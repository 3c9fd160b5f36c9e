// The packed form in which a clip may store a rotation curve.
#pragma once

#include "Runtime/Animation/AnimationClip.h"
#include "Runtime/Meshes/PackedBitVector.h"

namespace Nuvak {

struct CompressedAnimationCurve {
    std::string m_Path;
    PackedBitVectorInt m_Times; ///< from each key to the next, in hundredths of a second
    PackedBitVectorQuaternion m_Values;
    PackedBitVectorFloat m_Slopes; ///< those into all keys, then those out of them unless they are the same
    CurveInfinity m_PreInfinity = CurveInfinity::Clamp, m_PostInfinity = CurveInfinity::Clamp;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(m_Path, "m_Path");
        transfer.Transfer(m_Times, "m_Times");
        transfer.Transfer(m_Values, "m_Values");
        transfer.Transfer(m_Slopes, "m_Slopes");
        transfer.Transfer(m_PreInfinity, "m_PreInfinity");
        transfer.Transfer(m_PostInfinity, "m_PostInfinity");
    }
};

/// A curve that starts before 0 is moved to start there. Steps are lost.
CompressedAnimationCurve CompressRotationCurve(const QuaternionCurve& rotation);
/// Damaged data is reported, and gives a curve without keys.
QuaternionCurve DecompressRotationCurve(const CompressedAnimationCurve& packed);

} // namespace Nuvak
