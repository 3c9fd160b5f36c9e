#pragma once

#include "Runtime/GUI/GUIGeometry.h"
#include "Runtime/GUI/GUIUtility.h"

/// Where a scroll area is and how far it is scrolled.
struct ScrollViewState : GUIControlState {
    Rectf position;
    Rectf visibleRect; ///< the part of the content that shows while it isn't scrolled
    Vector2f scrollPosition;
    bool apply = false; ///< the area is to take this scroll position in place of its caller's

    /// Scrolls as little as brings a part of the content into sight.
    void ScrollTo(const Rectf& target) {
        const Rectf visible = Moved(visibleRect, scrollPosition);
        scrollPosition.x += std::max(target.MaxX() - visible.MaxX(), 0.0f) - std::max(visible.x - target.x, 0.0f);
        scrollPosition.y += std::max(target.MaxY() - visible.MaxY(), 0.0f) - std::max(visible.y - target.y, 0.0f);
        apply = true;
    }
};
