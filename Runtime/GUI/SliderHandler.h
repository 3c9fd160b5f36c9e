#pragma once

#include "Runtime/GUI/GUIGeometry.h"

namespace Nuvak {

struct GUIStyle;

/// A thumb on a track, for one event. The thumb of a slider has no size and jumps to the pointer; that of a scrollbar
/// moves towards it page by page.
struct SliderHandler {
    Rectf position;
    float currentValue;
    float size;
    float start, end; ///< the values at the left or the top, and at the other end
    const GUIStyle& trackStyle;
    const GUIStyle& thumbStyle;
    GUIAxis axis;
    int controlID;

    /// Answers with the new value.
    float Run() const;
    float ClampValue(float value) const;

private:
    float OnMouseDown() const;
    float OnMouseDrag() const;
    float OnRepaint() const;

    float GetThumbLength() const;
    float GetPixelsPerUnit() const;
    Rectf GetThumbRect() const;
    float GetPointer() const;
    int GetPointerSideOfThumb() const;
    float StepPage() const;
};

} // namespace Nuvak
