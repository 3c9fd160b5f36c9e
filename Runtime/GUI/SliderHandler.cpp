#include "Runtime/GUI/SliderHandler.h"

#include "Runtime/GUI/GUI.h"
#include "Runtime/GUI/GUIState.h"

namespace Nuvak {

namespace {

constexpr float kLeastGrabSize = 12;
constexpr float kPageShare = 0.9f; // so that a little of the last page stays in sight

struct SliderDragState : GUIControlState {
    float startPointer = 0;
    float startValue = 0;
    int pageSide = 0; ///< of the thumb, where the track is held: -1 or 1. 0 while the thumb is dragged
};

Rectf GetGrabRect(Rectf thumb) {
    for (const GUIAxis& axis : {kHorizontalAxis, kVerticalAxis}) {
        const float missing = std::max(kLeastGrabSize - thumb.*axis.length, 0.0f);
        thumb.*axis.start -= missing / 2;
        thumb.*axis.length += missing;
    }
    return thumb;
}

} // namespace

float SliderHandler::Run() const {
    Event& event = Event::GetCurrent();
    switch (event.GetTypeForControl(controlID)) {
    case kMouseDownEvent: return OnMouseDown();
    case kMouseDragEvent: return OnMouseDrag();
    case kRepaintEvent: return OnRepaint();
    case kMouseUpEvent:
        if (GUIUtility::GetHotControl() == controlID) {
            GUIUtility::SetHotControl(0);
            event.Use();
        }
        return currentValue;
    default: return currentValue;
    }
}

float SliderHandler::OnMouseDown() const {
    Event& event = Event::GetCurrent();
    if (!Contains(position, event.mousePosition) || start == end) return currentValue;
    GUIUtility::SetHotControl(controlID);
    event.Use();

    auto& drag = GUIUtility::GetStateObject<SliderDragState>(controlID);
    drag.pageSide = 0;
    drag.startPointer = GetPointer();
    drag.startValue = ClampValue(currentValue);
    if (Contains(GetGrabRect(GetThumbRect()), event.mousePosition) || GetPixelsPerUnit() == 0) return currentValue;

    GUI::SetChanged(true);
    if (size != 0) {
        drag.pageSide = GetPointerSideOfThumb();
        GetGUIState().repeat.Start();
        return StepPage();
    }
    const float firstCenter = trackStyle.padding.Remove(position).*axis.start + GetThumbLength() / 2;
    drag.startValue = start + (GetPointer() - firstCenter) / GetPixelsPerUnit();
    return ClampValue(drag.startValue);
}

float SliderHandler::OnMouseDrag() const {
    if (GUIUtility::GetHotControl() != controlID) return currentValue;
    const auto& drag = GUIUtility::GetStateObject<SliderDragState>(controlID);
    if (drag.pageSide != 0 || GetPixelsPerUnit() == 0) return currentValue;
    GUI::SetChanged(true);
    Event::GetCurrent().Use();
    return ClampValue(drag.startValue + (GetPointer() - drag.startPointer) / GetPixelsPerUnit());
}

float SliderHandler::OnRepaint() const {
    const Rectf thumb = GetThumbRect();
    trackStyle.Draw(position, {}, controlID);
    thumbStyle.Draw(thumb, {}, controlID);

    const Vector2f pointer = Event::GetCurrent().mousePosition;
    if (GUIUtility::GetHotControl() != controlID || !Contains(position, pointer)) return currentValue;
    const int pageSide = GUIUtility::GetStateObject<SliderDragState>(controlID).pageSide;
    if (pageSide != 0 && Contains(thumb, pointer))
        GUIUtility::SetHotControl(0);
    else if (pageSide == GetPointerSideOfThumb() && GetGUIState().repeat.TakeStep()) {
        GUI::SetChanged(true);
        return StepPage();
    }
    return currentValue;
}

float SliderHandler::ClampValue(float value) const {
    const float lower = std::min(start, end), upper = std::max(start, end) - size;
    return value < lower ? lower : std::min(value, upper); // the thumb may be longer than the range
}

float SliderHandler::GetThumbLength() const {
    const float fixedLength = thumbStyle.GetFixedSize().*axis.component;
    return fixedLength != 0 ? fixedLength : axis.Sum(thumbStyle.padding);
}

/// Negative when the values fall along the track; 0 for an empty range.
float SliderHandler::GetPixelsPerUnit() const {
    return start == end ? 0 : (position.*axis.length - axis.Sum(trackStyle.padding) - GetThumbLength()) / (end - start);
}

Rectf SliderHandler::GetThumbRect() const {
    const float covered = std::min(size, std::abs(end - start));
    const float value = std::max(ClampValue(currentValue), std::min(start, end));
    Rectf thumb = trackStyle.padding.Remove(position);
    thumb.*axis.start += ((start < end ? value : value + covered) - start) * GetPixelsPerUnit();
    thumb.*axis.length = covered * std::abs(GetPixelsPerUnit()) + GetThumbLength();
    return thumb;
}

float SliderHandler::GetPointer() const { return Event::GetCurrent().mousePosition.*axis.component; }

int SliderHandler::GetPointerSideOfThumb() const { return GetPointer() > GetThumbRect().*axis.start ? 1 : -1; }

float SliderHandler::StepPage() const {
    return ClampValue(currentValue + size * kPageShare * (start < end ? 1 : -1) * GetPointerSideOfThumb());
}

} // namespace Nuvak
