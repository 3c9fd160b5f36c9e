#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Rendering.h"

/// Makes a marker a handle that the pointer moves up and down until the outline is finished.
class TouchButtonObject : public Script {
public:
    Ref<Renderer> MarkerChild; ///< shows while it is held
    Rect HitBox;               ///< around its position
    SCRIPT_FIELDS(MarkerChild, HitBox)

    void Update();

private:
    bool IsPressed() const;
    void SetHeld(bool isHeld);
    void DragToPointer();

    bool m_Held = false;
};
