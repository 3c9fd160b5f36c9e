// Everything that the GUI knows, for the files of this room. A pass is one call of an "OnGUI" or of a window's function
// with one event; what holds only that long is apart from what lasts.
#pragma once

#include "Runtime/GUI/GUIClip.h"
#include "Runtime/GUI/GUIGeometry.h"
#include "Runtime/GUI/GUIWindows.h"
#include "Runtime/GUI/KeyboardFocus.h"
#include "Runtime/GUI/PressRule.h"
#include "Runtime/GUI/TextMeshGenerator2.h"

#include <unordered_map>

namespace Nuvak {

struct GUIPass {
    explicit GUIPass(GUIPainter& painter) : clip(event, painter) {}

    GUIOwner* owner = nullptr;         ///< null between passes
    GUIWindowRecord* window = nullptr; ///< null in "OnGUI" itself
    int scriptID = 0;
    Event event;
    GUIClip clip;
    GUILook look;
    bool hasChanged = false;
    bool isPointerCovered = false; ///< by a window in front
    std::vector<int> scrollAreas;  ///< the IDs of those that are open
    std::string tooltip;
    bool isTooltipOld = false; ///< from before the last ResetState
    Rectf tooltipRect;

    /// Whether the user sees the pointer over a rectangle.
    bool IsUnderPointer(const Rectf& rect) const {
        return Contains(rect, event.mousePosition) && clip.IsPointerInside() && !isPointerCovered;
    }
};

/// Paces what is done again and again while the pointer is held.
class RepeatTimer {
public:
    void Start();
    /// Whether a step is due.
    bool TakeStep();

private:
    double m_NextTime = 0;
};

struct GUIState {
    LargeForms largeForms;
    GUIPainter painter{largeForms};
    TextMeshCache texts;
    Ref<GUISkin> defaultSkin;
    Ref<Font> defaultFont;

    GUIPass pass{painter};
    bool isRepainting = false;
    bool isMouseUsed = false;
    bool didWindowsEatEvent = false;
    Vector2f compositionPlace; ///< as the platform knows it

    int nextControlID = 1;
    int hotControl = 0;
    KeyboardFocus focus;
    std::unordered_map<int, std::unique_ptr<GUIControlState>> controlStates;
    PressRule pressRule;
    RepeatTimer repeat;
    int arrowScrollbarID = 0; ///< the scrollbar whose arrow is held

    GUIWindowRegistry windows;

    /// Whether a control of this pass has the keys.
    bool ShowsFocus(int controlID) const {
        return focus.GetControl() == controlID && pass.look.isEnabled &&
               (!pass.window || pass.window->id == windows.focusedID);
    }
    /// Forgets the controls of a script or a window that is gone.
    void ForgetControls(const GUIOwner& owner);
};

/// That of the running player; null without one.
inline constinit GUIState* gGUIState = nullptr;
inline GUIState& GetGUIState() { return *gGUIState; }

/// Null between passes.
inline GUIPass* FindGUIPass() { return gGUIState && gGUIState->pass.owner ? &gGUIState->pass : nullptr; }

/// Throws between passes.
inline GUIPass& GetGUIPass() {
    if (GUIPass* const pass = FindGUIPass()) [[likely]]
        return *pass;
    throw ArgumentException("You can only call GUI functions from inside OnGUI.");
}

} // namespace Nuvak
