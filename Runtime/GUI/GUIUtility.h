// What controls are made of. A control has no object: it is a call in "OnGUI", and is known from one event to the next
// by an ID that it asks for each time. IDs stay the same as long as controls are called in the same order. When some of
// a kind come or go, those stay the same that stand where they stood in their scroll area; automatic layout goes by the
// order alone.
#pragma once

#include "Runtime/Math/Rectf.h"
#include "Runtime/Math/Vector2f.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace Nuvak {

class GUISkin;
struct GUIControlContent;

/// Whether Tab leads to a control. Only `Keyboard` does.
enum class FocusType { Native, Keyboard, Passive };

/// A number for a kind of control. When one comes or goes, those of other kinds keep their IDs.
constexpr int ControlHint(std::string_view name) {
    uint32_t hash = 0;
    for (const char c : name) hash = hash * 31 + static_cast<uint8_t>(c);
    return static_cast<int>(hash);
}

/// What a control keeps between events. It lives as long as the script or the window that the control stands in.
class GUIControlState {
public:
    virtual ~GUIControlState() = default;

    virtual void OnFocus() {}
    virtual void OnLostFocus() {}
};

/// What ExitGUI throws.
struct GUIExitException {};

namespace GUIUtility {

/// The ID of all controls once the event is used.
inline constexpr int kNoControl = -1;

/// `position` is where a scroll area has to go when the focus moves to the control.
int GetControlID(int hint, FocusType focus, const Rectf& position = {});
int GetControlID(const GUIControlContent& content, FocusType focus, const Rectf& position = {});
inline int GetControlID(FocusType focus, const Rectf& position = {}) { return GetControlID(0, focus, position); }
/// Passes over the controls before this one, which then needn't be called.
void SkipToControlID(int controlID);

/// Empty until something is put there.
std::unique_ptr<GUIControlState>& GetStateSlot(int controlID);
/// Null when the control has none of this type.
template <class T> T* QueryStateObject(int controlID) { return dynamic_cast<T*>(GetStateSlot(controlID).get()); }
/// A new one replaces one of another type.
template <class T> T& GetStateObject(int controlID) {
    std::unique_ptr<GUIControlState>& slot = GetStateSlot(controlID);
    if (!slot || typeid(*slot) != typeid(T)) slot = std::make_unique<T>();
    return static_cast<T&>(*slot);
}

/// The control that is being pressed, 0 for none. Others don't react to the pointer meanwhile.
int GetHotControl();
void SetHotControl(int controlID);

/// The control that gets the keys, 0 for none.
int GetKeyboardControl();
void SetKeyboardControl(int controlID);
/// For a key event, once all controls of the script have been called: moves the focus to the neighbour of a control.
/// Behind the last one it starts over, or stays and answers false when it may leave the script.
bool MoveKeyboardFocus(int fromID, bool forward, bool mayLeaveScript);
void MoveKeyboardFocusAndScroll(bool forward);
/// Keeps Tab among the controls of this script.
void HandleTabKey();
/// 1 or -1: the end at which the focus last wanted to leave a script. 0 before that.
int GetKeyboardDirection();
void SetKeyboardDirection(int direction);
/// Whether the running script is the one whose control last got the keys. Without that one, the front one is.
bool CurrentScriptHasKeyboardFocus();
void SetKeyboardScriptInstanceID(int instanceID);
/// Forgets where the controls were.
void ResetControlRects();

/// Whether the pointer is over a control or a window, or one took its last press or release. Any message may ask.
bool GetMouseUsed();
/// Only counts in the repaint event.
void SetMouseUsed(bool isUsed);
/// Whether one of the windows has got this event already. Scripts behind them may leave it alone then.
bool GetDidGUIWindowsEatLastEvent();
void SetDidGUIWindowsEatLastEvent(bool didEat);
/// Whether a text field has the keys, and the game has none. A field says so in each repaint.
bool GetTextFieldInput();
void SetTextFieldInput(bool hasKeys);

std::string GetSystemCopyBuffer();
void SetSystemCopyBuffer(const std::string& text);

/// The built-in one.
GUISkin& GetDefaultSkin();
/// That is the one of mode 0. Null for the others, which a player doesn't have.
inline GUISkin* GetBuiltinSkin(int mode) { return mode == 0 ? &GetDefaultSkin() : nullptr; }
/// The component of the script whose "OnGUI" or window runs.
int GetOwnerInstanceID();

/// From the inside of the innermost group to the screen, and back.
Vector2f GUIToScreenPoint(Vector2f point);
Vector2f ScreenToGUIPoint(Vector2f point);
/// For all controls that follow. Degrees are clockwise.
void RotateAroundPivot(float degrees, Vector2f pivot);
void ScaleAroundPivot(Vector2f scale, Vector2f pivot);

/// Throws outside of "OnGUI".
void CheckOnGUI();
/// Ends this call of "OnGUI" at once and without an error, whatever groups are open.
[[noreturn]] void ExitGUI();

} // namespace GUIUtility

} // namespace Nuvak
