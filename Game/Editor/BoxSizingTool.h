#pragma once

#include "NuvakEngine/NuvakEngine.h"

/// The box around several selected things, by which they are dragged together. Its mesh is a square of one unit.
class BoxSizingTool : public Script {
public:
    void LateUpdate();

    bool Contains(const Vector3& levelPoint) const;
    /// The press, a step of the drag, and the release.
    void UpdatePointer(const Vector3& levelPoint);
    void DragHandles();
    void EndPointer() const;

private:
    Vector3 m_GrabOffset; ///< from the box's middle to the pointer
};
