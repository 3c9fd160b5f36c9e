#pragma once

#include "Game/Editor/EditedLevel.h"

/// The row of things in the toolbar. A press on one puts a new thing on the pointer.
class ThingPalette {
public:
    static constexpr float kCellSize = 60, kHeight = 82; ///< with the scroll bar

    /// A finger that came down in the row also scrolls it, for as long as it stays there.
    void Update(const Rect& place, EditedLevel& level);
    void Draw(const Rect& place, const EditedLevel& level);

private:
    /// The kind of thing at a point of the GUI.
    std::optional<int> FindCell(const Rect& place, Vector2 point) const;
    void ShowCellTip(const Rect& place, const EditedLevel& level) const;

    Vector2 m_Scroll;
    std::optional<int> m_Finger;
};
