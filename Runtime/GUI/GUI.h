// The controls of "OnGUI". That message comes several times a frame: for each press, drag and key, and once to repaint.
// A control is one call, made every time. It draws itself or reacts, as the event asks, and answers with its result:
//
//     void Options::OnGUI() {
//         const GUI::SkinScope skin(MenuSkin);
//         Volume = GUI::HSlider({20, 20, 200, 24}, Volume, 0, 1);
//         if (GUI::Button({20, 60, 120, 48}, "Done")) Close();
//     }
//
// Positions are pixels from the top left of the innermost group, scroll area or window. Each "OnGUI" starts with the
// built-in skin, enabled and white. All of this throws outside of that message, and none of it allocates.
//
// Keys write in text fields, but press no button: a menu for keys asks `Input` or the event for them.
//
// A press on a control also reaches `Input`; while GUIUtility::GetMouseUsed() says so, a game leaves it alone. Of the
// controls only labels have tooltips. One without a text gives its own to what lies below, and who shows it asks for it
// later in the same function:
//
//     GUI::Label({20, 60, 120, 48}, {"", nullptr, "Keeps the changes"});
//     GUI::Label({20, 120, 300, 24}, GUI::GetTooltipText());
//
// In a window only that window's function gets it, and draws nothing beyond the window. What is to reach beyond, or to
// follow the pointer, is kept for a second script, whose "OnGUI" begins with `GUI::SetDepth(0)`: it draws in front of
// all windows. A window under the pointer would take each press and release.
#pragma once

#include "Runtime/GUI/Event.h"
#include "Runtime/GUI/GUISkin.h"
#include "Runtime/GUI/GUIUtility.h"

#include <functional>

namespace Nuvak {

struct ScrollViewState;
class Material;

enum class ImageScaleMode { StretchToFill, ScaleAndCrop, ScaleToFit };

/// What a text field lets the user type, and how it shows that.
struct TextFieldOptions {
    bool multiline = false;
    int maxLength = -1;               ///< negative for any
    char32_t mask = 0;                ///< unless 0, it shows in place of each character, and nothing can be copied
    std::u32string_view refused = {}; ///< characters that can't be typed or pasted
    const Texture* image = nullptr;   ///< beside the text, in a style that shows pictures
};

/// Calls the controls of a window, with its ID. It runs after "OnGUI" has ended: it may capture `this`, but no local by
/// reference.
using GUIWindowCallback = std::function<void(int windowID)>;

namespace GUI {

// What holds for the controls that follow

const GUISkin& GetSkin();
/// Null is the built-in one.
void SetSkin(const GUISkin* skin);

/// Disabled controls are half as opaque, and don't react.
bool GetEnabled();
void SetEnabled(bool isEnabled);

/// Tints everything; the other two only backgrounds, or only texts and pictures.
ColorRGBAf GetColor();
void SetColor(ColorRGBAf color);
ColorRGBAf GetBackgroundColor();
void SetBackgroundColor(ColorRGBAf color);
ColorRGBAf GetContentColor();
void SetContentColor(ColorRGBAf color);

const Matrix4x4f& GetMatrix();
void SetMatrix(const Matrix4x4f& matrix);

/// Enabled and white.
void ResetState();

/// The longest time from press to press of a double click on a button. It goes on with the one that took its first
/// press: none that comes in its place takes the second, and one with another text counts as new. A toggle takes every
/// click. And no button takes a press before it can have been seen. It holds for all scripts, and any message may set
/// it. 0 at first: each press counts.
void SetDoubleClickTime(float seconds);

/// Sets one of the above until the end of its block.
template <class Value, auto kGet, auto kSet> class [[nodiscard]] Scope {
public:
    explicit Scope(Value value) : m_Before(kGet()) { kSet(value); }
    ~Scope() { kSet(m_Before); }
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;

private:
    Value m_Before;
};

inline const GUISkin* GetSkinPointer() { return &GetSkin(); }
using SkinScope = Scope<const GUISkin*, GetSkinPointer, SetSkin>;
using EnabledScope = Scope<bool, GetEnabled, SetEnabled>;
using ColorScope = Scope<ColorRGBAf, GetColor, SetColor>;

/// Whether the user has changed the value of a control in this call of "OnGUI".
bool GetChanged();
void SetChanged(bool hasChanged);

/// Scripts of lower depth lie in front. It starts at 1; windows lie between 0 and 1.
int GetDepth();
void SetDepth(int depth);

/// That of the label under the pointer, among those that have been called.
std::string_view GetTooltipText();
void SetTooltipText(std::string_view tooltip);
/// The same, but empty once ResetState has been called since.
std::string_view GetHoverTooltip();
/// Where that label is on the screen.
Rectf GetTooltipRect();
void SetTooltipRect(const Rectf& rect);

void SetNextControlName(std::string_view name);
/// Empty when the control with the keys has no name.
std::string_view FocusedControlName();
/// Gives it the keys, once it has been called. For a field of a window that opens, ask behind the field, in the
/// window's function and at its first repaint: before that, the name is still that of the window as it was last open.
void FocusNamedControl(std::string_view name);

// Things to look at

void Label(const Rectf& position, const GUIControlContent& content, const GUIStyle& style = GetSkin().label);
void Box(const Rectf& position, const GUIControlContent& content = {}, const GUIStyle& style = GetSkin().box);
/// `imageAspect` is width by height, 0 for the picture's own.
void DrawImage(const Rectf& position, const Texture* image, ImageScaleMode mode = ImageScaleMode::StretchToFill,
               bool alphaBlend = true, float imageAspect = 0);
/// What that draws with, with and without blending.
Material* GetBlendMaterial();
Material* GetBlitMaterial();

// Buttons

/// True once, when a press ends inside.
bool Button(const Rectf& position, const GUIControlContent& content, const GUIStyle& style = GetSkin().button);
/// Also true in each repaint while it is held.
bool HoldButton(const Rectf& position, const GUIControlContent& content, const GUIStyle& style = GetSkin().button);
bool Toggle(const Rectf& position, bool value, const GUIControlContent& content,
            const GUIStyle& style = GetSkin().toggle);
/// Buttons of which one is on, or none. Answers with the index of the one that is chosen now.
int ButtonGrid(const Rectf& position, int selected, const GUIContentList& contents, int columnCount,
               const GUIStyle& style = GetSkin().button);
/// The same in one row. Where the skin has them, the styles of the same name with "left", "mid" and "right" behind it
/// draw the cells.
int ButtonStrip(const Rectf& position, int selected, const GUIContentList& contents,
                const GUIStyle& style = GetSkin().button);

// Text fields. They edit the text in place and answer whether the user has changed it. Lengths count characters.
// A click or Tab gives a field the keys; a click elsewhere, Escape, or Return in a single line take them away. So may
// fields that come or go above it: a search field stands above what it finds.

inline constexpr int kAnyLength = -1;
bool TextField(const Rectf& position, std::string& text, int maxLength = kAnyLength,
               const GUIStyle& style = GetSkin().textField);
bool TextField(const Rectf& position, std::string& text, const TextFieldOptions& options,
               const GUIStyle& style = GetSkin().textField);
bool MultilineField(const Rectf& position, std::string& text, int maxLength = kAnyLength,
                    const GUIStyle& style = GetSkin().textArea);
/// Shows a mask for each character, and can't be copied from.
bool MaskedTextField(const Rectf& position, std::string& text, char32_t mask = '*', int maxLength = kAnyLength,
                     const GUIStyle& style = GetSkin().textField);
/// What these are made of. The ID is of FocusType::Keyboard.
bool TextFieldCore(const Rectf& position, int controlID, std::string& text, const TextFieldOptions& options,
                   const GUIStyle& style);

// Sliders. They answer with the new value; either end may be the greater one.

float HSlider(const Rectf& position, float value, float left, float right,
              const GUIStyle& track = GetSkin().horizontalSlider,
              const GUIStyle& thumb = GetSkin().horizontalSliderThumb);
float VSlider(const Rectf& position, float value, float top, float bottom,
              const GUIStyle& track = GetSkin().verticalSlider, const GUIStyle& thumb = GetSkin().verticalSliderThumb);
/// `size` is the part of the range that the thumb covers. The skin has the styles of the thumb and the arrows under the
/// name of the track's with "thumb", "leftbutton", "rightbutton", "upbutton" and "downbutton" behind it.
float HScrollbar(const Rectf& position, float value, float size, float left, float right,
                 const GUIStyle& track = GetSkin().horizontalScrollbar);
float VScrollbar(const Rectf& position, float value, float size, float top, float bottom,
                 const GUIStyle& track = GetSkin().verticalScrollbar);

// Groups: the controls up to the end count from their corner, and are cut off at their edges

void BeginGroup(const Rectf& position, const GUIControlContent& content = {},
                const GUIStyle& style = GUIStyle::GetNone());
void EndGroup();

struct ScrollAreaOptions {
    bool alwaysHorizontal = false; ///< else a bar shows when it is needed
    bool alwaysVertical = false;
    const GUIStyle& horizontal = GetSkin().horizontalScrollbar;
    const GUIStyle& vertical = GetSkin().verticalScrollbar;
    const GUIStyle& background = GetSkin().scrollView;
};
/// Shows a part of the rectangle `view`, in which its controls stand. Its bars and the wheel move it, but no finger on
/// its controls. Answers with the new scroll position.
Vector2f BeginScrollArea(const Rectf& position, Vector2f scrollPosition, const Rectf& view,
                         const ScrollAreaOptions& options = {});
void EndScrollArea();
/// Null outside of all.
ScrollViewState* InnermostScrollArea();
/// Brings a place into sight, in all scroll areas around it.
void ScrollTo(const Rectf& target);

// Windows

inline constexpr int kNoWindow = -1;

/// The window is there as long as each "OnGUI" says so, with the skin and colours that hold here. Answers with where it
/// has been dragged to, which the caller keeps: `Place = GUI::Window(1, Place, [this](int) { Help(); }, "Help");`
Rectf Window(int windowID, const Rectf& position, const GUIWindowCallback& function, const GUIControlContent& title,
             const GUIStyle& style = GetSkin().window);
/// In a window's function, behind its controls: where the window can be dragged.
void WindowDragArea(const Rectf& position = {0, 0, 10000, 10000});
/// A new window stands behind the others: whoever opens one calls this once, after its `Window`.
void BringWindowToFront(int windowID);
void BringWindowToBack(int windowID);
void FocusWindow(int windowID);
inline void UnfocusWindow() { FocusWindow(kNoWindow); }

} // namespace GUI

namespace Graphics {

/// Shows a part of a texture at once, also outside of "OnGUI" with the matrices that the device has. Its border keeps
/// its size. Without a material, half grey and half opaque show it as it is.
void DrawTexture(const Rectf& rect, const Texture* texture, const Rectf& source = {0, 0, 1, 1},
                 const RectInsets& border = {}, const ColorRGBAf& color = {0.5f, 0.5f, 0.5f, 0.5f},
                 Material* material = nullptr);

} // namespace Graphics

} // namespace Nuvak
