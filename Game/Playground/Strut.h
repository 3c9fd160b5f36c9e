#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// Turns and stretches its model, which reaches from 0 to 1 along y, so that it ends at a point of another object.
class Strut : public Script {
public:
    Ref<Transform> Target;
    Vector3 TargetPoint; ///< in the target's space
    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    float GetLength() const { return GetSpan().Length(); }

    void LateUpdate();

private:
    /// As the camera sees it.
    Vector3 GetSpan() const;
};
