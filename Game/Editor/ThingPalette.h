#pragma once

#include "Game/Editor/EditedLevel.h"

/// The row of things in the toolbar. A press on one puts a new thing on the pointer.
class ThingPalette {
public:
    static constexpr float kCellSize = 60, kHeight = 82; ///< with the scroll bar

    /// Once a frame: a finger that came down in the row scrolls it while it stays there.
    void FollowFinger(const Rect& place);
    void Draw(const Rect& place, EditedLevel& level);

private:
    void ShowCellTip(const Rect& row, const EditedLevel& level) const;

    Vector2 m_Scroll;
    std::optional<int> m_Finger;
};
