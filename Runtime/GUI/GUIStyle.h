// The look of one kind of control: a background picture and a text colour for each state that it can be in, and where
// its content stands. A style is a plain value. Skins hold them, and so can the stored fields of any script.
#pragma once

#include "Runtime/GUI/GUIControlContent.h"
#include "Runtime/GUI/RectInsets.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Scripting/Ref.h"
#include "Runtime/Text/Font.h"

#include <string>

namespace Nuvak {

class TextMeshGenerator2;

/// Without a background it doesn't count as a state, unless it is the normal one.
struct GUIStyleStateRecord {
    Ref<Texture2D> background;
    ColorRGBAf textColor = ColorRGBAf::kBlack;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(background, "background");
        transfer.Transfer(textColor, "textColor");
    }
};

enum class ContentAlignment : int32_t {
    UpperLeft,
    UpperCenter,
    UpperRight,
    MiddleLeft,
    MiddleCenter,
    MiddleRight,
    LowerLeft,
    LowerCenter,
    LowerRight,
};

/// How far to the right and how far down an alignment is: 0, 0.5 or 1 each.
constexpr Vector2f GetAlignmentFactors(ContentAlignment alignment) {
    const auto number = static_cast<uint32_t>(alignment);
    return number < 9 ? Vector2f{static_cast<float>(number % 3) / 2, static_cast<float>(number / 3) / 2} : Vector2f();
}

enum class ImagePosition : int32_t { ImageLeft, ImageAbove, ImageOnly, TextOnly };
enum class ContentClipping : int32_t { Overflow, Clip };

/// What is true of a control, and chooses the state that it is drawn in.
struct GUIControlFlags {
    bool isHover = false;
    bool isActive = false;
    bool on = false;
    bool hasKeyboardFocus = false;
};

struct GUIStyle {
    std::string name;
    GUIStyleStateRecord normal, hover, active, focused;
    GUIStyleStateRecord onNormal, onHover, onActive, onFocused; ///< of a set toggle, a chosen cell, the focused window
    RectInsets border;                                          ///< the part of the backgrounds that isn't stretched
    RectInsets padding;                                         ///< around the content
    RectInsets margin;                                          ///< to the neighbours, in grids and automatic layout
    RectInsets overflow;                                        ///< how far the background reaches beyond the control
    Ref<Font> font;                                             ///< null for that of the skin
    ImagePosition imagePosition = ImagePosition::ImageLeft;     ///< pictures shrink to fit, and never grow
    ContentAlignment alignment = ContentAlignment::UpperLeft;
    bool wordWrap = false;
    ContentClipping clipping = ContentClipping::Clip;
    Vector2f contentOffset;
    Vector2f clipOffset;
    float fixedWidth = 0, fixedHeight = 0; ///< unless 0, they replace those of every control
    int fontSize = 0, fontStyle = 0;       ///< for dynamic fonts
    bool stretchWidth = true, stretchHeight = false;

    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    /// The style that stands for no style.
    static const GUIStyle& GetNone();
    bool IsNone() const { return this == &GetNone(); }
    /// For styles without a font. Null is the built-in one.
    static void SetDefaultFont(Font* font);

    /// Its own, or that of the skin.
    Font* FindFont() const;

    // Drawing is for the repaint event.

    void Draw(const Rectf& position, const GUIControlContent& content, GUIControlFlags flags = {}) const;
    /// In the state that the pointer and the keys give a control.
    void Draw(const Rectf& position, const GUIControlContent& content, int controlID, bool on = false) const;
    /// Indices count characters. While they are equal, a cursor blinks there. A text that an input method is still
    /// putting together is underlined instead of selected.
    void DrawWithTextSelection(const Rectf& position, const GUIControlContent& content, int controlID, int first,
                               int last, bool isComposition = false) const;
    void DrawCursor(const Rectf& position, const GUIControlContent& content, int index) const;

    /// With the padding, and without wrapping.
    Vector2f CalcSize(const GUIControlContent& content) const;
    /// The same for a text that wraps in a control of that width.
    float CalcHeight(const GUIControlContent& content, float width) const;
    float GetLineHeight() const;
    /// The upper left corner of a character, and the character that is nearest to a point.
    Vector2f GetCursorPixelPosition(const Rectf& position, const GUIControlContent& content, int index) const;
    int GetCursorStringIndex(const Rectf& position, const GUIControlContent& content, Vector2f point) const;

    Vector2f GetFixedSize() const { return {fixedWidth, fixedHeight}; }
    std::string ToString() const { return "GUIStyle '" + name + "'"; }

private:
    struct ContentPlace {
        Rectf image, text;
        Vector2f spare; ///< what both leave of the room; negative when there is too little
    };
    ContentPlace PlaceContent(const Rectf& rect, const GUIControlContent& content,
                              const TextMeshGenerator2* text) const;
    Rectf PlaceText(const Rectf& rect, const GUIControlContent& content, const TextMeshGenerator2& text) const;

    Rectf WithFixedSize(Rectf rect) const;
    const GUIStyleStateRecord& ChooseState(GUIControlFlags flags) const;
    const TextMeshGenerator2* LayOutText(const Rectf& rect, const GUIControlContent& content) const;
    const TextMeshGenerator2* LayOutText(float wrapWidth, const GUIControlContent& content) const;
    Vector2f CombineSizes(Vector2f textSize, Vector2f imageSize) const;
    Vector2f FitImage(Vector2f imageSize, Vector2f textSize, Vector2f room) const;

    void DrawBackground(const Rectf& rect, const GUIStyleStateRecord& state) const;
    void DrawContent(const Rectf& rect, const GUIControlContent& content, const GUIStyleStateRecord& state) const;
    void DrawSelection(const Rectf& rect, const GUIControlContent& content, int first, int last) const;
    void DrawUnderline(const Rectf& rect, const GUIControlContent& content, int first, int last,
                       const ColorRGBAf& color) const;
    Rectf GetContentClip(const Rectf& rect) const;
};

template <class TransferFunction> void GUIStyle::Transfer(TransferFunction& transfer) {
    transfer.Transfer(name, "name");
    transfer.Transfer(normal, "normal");
    transfer.Transfer(hover, "hover");
    transfer.Transfer(active, "active");
    transfer.Transfer(focused, "focused");
    transfer.Transfer(onNormal, "onNormal");
    transfer.Transfer(onHover, "onHover");
    transfer.Transfer(onActive, "onActive");
    transfer.Transfer(onFocused, "onFocused");
    transfer.Transfer(border, "border");
    transfer.Transfer(padding, "padding");
    transfer.Transfer(margin, "margin");
    transfer.Transfer(overflow, "overflow");
    transfer.Transfer(font, "font");
    transfer.Transfer(imagePosition, "imagePosition");
    transfer.Transfer(alignment, "alignment");
    transfer.Transfer(wordWrap, "wordWrap");
    transfer.Align();
    transfer.Transfer(clipping, "clipping");
    transfer.Transfer(contentOffset, "contentOffset");
    transfer.Transfer(clipOffset, "clipOffset");
    transfer.Transfer(fixedWidth, "fixedWidth");
    transfer.Transfer(fixedHeight, "fixedHeight");
    transfer.Transfer(fontSize, "fontSize");
    transfer.Transfer(fontStyle, "fontStyle");
    transfer.Transfer(stretchWidth, "stretchWidth");
    transfer.Transfer(stretchHeight, "stretchHeight");
    transfer.Align();
}

} // namespace Nuvak
