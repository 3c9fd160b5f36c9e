#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

/// The box around several selected things, by which they are dragged together. It has a collider for as long as there
/// are several. Its mesh is a cube of one unit.
class BoxSizingTool : public Script {
public:
    void LateUpdate();

    bool Contains(const Vector3& levelPoint) const;
    /// The press, a step of the drag, and the release.
    void UpdatePointer(const Vector3& levelPoint);
    void DragHandles();
    void EndPointer() const;

private:
    Ref<BoxCollider> m_GroupBox;
    Vector3 m_GrabOffset; ///< from the box's middle to the pointer
};
