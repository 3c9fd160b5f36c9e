#pragma once

#include "Runtime/GUI/GUIGeometry.h"
#include "Runtime/GUI/GUIUtility.h"
#include "Runtime/GUI/PressRule.h"

namespace Nuvak {

/// Where a scroll area is and how far it is scrolled.
struct ScrollViewState : GUIControlState {
    Rectf position;
    Rectf visibleRect; ///< the part of the content that shows while it isn't scrolled
    Vector2f scrollPosition;
    bool apply = false; ///< the area is to take this scroll position in place of its caller's
    bool canScroll = false;
    Vector2f origin; ///< that of the content, as GUIClip::Unclip counts
    int outerID = 0; ///< the area around it, 0 for none
    ControlArrival arrival;

    /// Scrolls an area and those around it as little as brings a place on the screen into sight.
    static void ShowInAll(int areaID, Rectf place) {
        while (auto* const area = GUIUtility::QueryStateObject<ScrollViewState>(areaID)) {
            place = Moved(place, area->Show(Moved(place, -area->origin)));
            areaID = area->outerID;
        }
    }

private:
    /// A part of the content. Answers with the way that it moves.
    Vector2f Show(const Rectf& target) {
        const Rectf visible = Moved(visibleRect, scrollPosition);
        const Vector2f way = {std::max(visible.x - target.x, 0.0f) - std::max(target.MaxX() - visible.MaxX(), 0.0f),
                              std::max(visible.y - target.y, 0.0f) - std::max(target.MaxY() - visible.MaxY(), 0.0f)};
        scrollPosition -= way;
        apply = true;
        return way;
    }
};

} // namespace Nuvak
