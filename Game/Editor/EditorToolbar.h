#pragma once

#include "Game/Editor/EditedLevel.h"
#include "Game/Editor/ThingPalette.h"
#include "Game/Editor/ToolIcons.h"

/// The buttons, from left to right. The palette stands behind the fourth.
enum class Tool { Save, Open, Upload, Clear, Fix, Rotate, Scale, Scenery, Ride, Help };

/// The bar at the bottom of the editor. It knows what can be used when, and says so in a tip; what a tool does is for
/// its caller to know.
class EditorToolbar {
public:
    /// Answers with the tool that has been pressed.
    std::optional<Tool> Draw(const EditedLevel& level, const ToolIcons& icons);
    void Update(EditedLevel& level) { m_Palette.Update(GetPalettePlace(), level); }

    static Rect GetPlace(Tool tool);
    static Rect GetPalettePlace();

private:
    ThingPalette m_Palette;
};
