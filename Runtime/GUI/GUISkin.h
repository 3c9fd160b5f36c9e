#pragma once

#include "Runtime/GUI/GUIStyle.h"
#include "Runtime/Scripting/Script.h"

#include <vector>

namespace Nuvak {

/// How text is edited.
struct GUISettings {
    bool doubleClickSelectsWord = true;
    bool tripleClickSelectsLine = true;
    ColorRGBAf cursorColor = ColorRGBAf::kWhite;
    float cursorFlashSpeed = -1; ///< seconds for a blink: 0 for none, less for what is usual
    ColorRGBAf selectionColor = {0.5f, 0.5f, 1, 1};

    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    float GetCursorFlashSpeed() const { return cursorFlashSpeed >= 0 ? cursorFlashSpeed : 2; }
};

/// An asset with the look of the whole GUI: a font, a style for each kind of control, and any others by name.
class GUISkin : public Script {
public:
    Ref<Font> font;
    GUIStyle box, button, toggle, label, textField, textArea, window;
    GUIStyle horizontalSlider, horizontalSliderThumb, verticalSlider, verticalSliderThumb;
    GUIStyle horizontalScrollbar, horizontalScrollbarThumb, horizontalScrollbarLeftButton,
        horizontalScrollbarRightButton;
    GUIStyle verticalScrollbar, verticalScrollbarThumb, verticalScrollbarUpButton, verticalScrollbarDownButton;
    GUIStyle scrollView;
    std::vector<GUIStyle> customStyles;
    GUISettings settings;

    GUISkin();
    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    /// The style whose name is these two texts in a row, in any case; null without one. The styles above are called
    /// like their fields, and a custom style of the same name hides them.
    const GUIStyle* FindStyle(std::string_view name, std::string_view suffix = {}) const;
    /// The same, but a missing style is reported and shows its text in red.
    const GUIStyle& GetStyle(std::string_view name, std::string_view suffix = {}) const;
    static const GUIStyle& GetErrorStyle();

    /// Its font becomes that of styles without one.
    void MakeCurrent() const { GUIStyle::SetDefaultFont(font); }

private:
    void NameStyles();
};

} // namespace Nuvak
