// What keys, buttons and the pointer do in this frame, and the axes that are made of them: "Horizontal" runs from -1
// to 1 while "left" or "right" is held. Whoever runs the frames fills this before each one.
#pragma once

#include "Platform/KeyCodes.h"
#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Math/Vector2f.h"
#include "Runtime/Math/Vector3f.h"

#include <bitset>

namespace Nuvak {

class InputManager;

inline constexpr int kJoystickCount = 10;
inline constexpr int kJoystickAxisCount = 20;

enum InputAxisType : int { kKeyAxis, kMouseAxis, kJoystickAxis, kWindowShakeAxis };

/// A value that keys push towards -1 or 1, or that follows the mouse or a joystick.
struct InputAxis {
    std::string name = {};
    std::string descriptiveName = {}, descriptiveNegativeName = {}; ///< for a window with settings; only stored
    int positiveButton = kKeyNone;
    int negativeButton = kKeyNone;
    int altPositiveButton = kKeyNone;
    int altNegativeButton = kKeyNone;
    float gravity = 0; ///< how fast the value falls back to 0, per second
    float dead = 0.001f;
    float sensitivity = 0.1f;
    bool snap = false; ///< a press against the value's side starts from 0
    bool invert = false;
    InputAxisType type = kKeyAxis;
    int axis = 0; ///< which one of the mouse or the joystick
    int joystick = 0;
    float value = 0; ///< before it is inverted

    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    void Update(const InputManager& input, float deltaTime);
    float GetValue() const { return invert ? -value : value; }

private:
    void UpdateFromKeys(const InputManager& input, float deltaTime);
};

class InputManager : public GlobalGameManager {
    DECLARE_CLASS(InputManager, GlobalGameManager)
public:
    InputManager();

    void SetKeyState(int keyCode, bool isPressed);
    /// Moves the pointer: pixels from the bottom left, and the way since the last frame.
    void MoveMouse(Vector2f position, Vector2f delta);
    void TurnWheel(float notches) { m_MouseDelta.z += notches; }

    /// Moves the axes on by one frame.
    void ProcessInput(float deltaTime);
    /// Forgets what was true of this frame only.
    void EndFrame();
    /// Lets go of all keys and axes.
    void ResetInputAxes();

    // False for codes that no key has. A key counts as held in the frame in which it is pressed, however short.
    bool IsKeyHeld(int keyCode) const;
    bool GetKeyDown(int keyCode) const;
    bool GetKeyUp(int keyCode) const;
    bool AnyKeyDown() const { return m_KeysDown.any(); }

    const std::vector<InputAxis>& GetAxes() const { return m_Axes; }
    /// Of all axes with this name, the one that is furthest from 0.
    float GetAxis(std::string_view name) const;

    // 0 for a joystick or an axis that doesn't exist.
    float GetJoystickAxis(int joystick, int axis) const;
    void SetJoystickAxis(int joystick, int axis, float value);

    Vector2f GetMousePosition() const { return m_MousePosition; }
    /// The way of this frame; z is that of the wheel.
    const Vector3f& GetMouseDelta() const { return m_MouseDelta; }

    /// What the device feels, in g along its own axes.
    const Vector3f& GetAcceleration() const { return m_Acceleration; }
    void SetAcceleration(const Vector3f& acceleration) { m_Acceleration = acceleration; }

    /// Set while a text field of the GUI takes the keys.
    bool GetTextFieldInput() const { return m_TextFieldInput; }
    void SetTextFieldInput(bool textFieldInput) { m_TextFieldInput = textFieldInput; }
    /// What an input method is still putting together, and where on the screen it may offer its choices.
    const std::string& GetCompositionString() const { return m_Composition; }
    void SetCompositionString(std::string text) { m_Composition = std::move(text); }
    Vector2f GetCompositionCursorPos() const { return m_CompositionCursor; }
    void SetCompositionCursorPos(Vector2f position) { m_CompositionCursor = position; }

    /// The game ends after the frame in which this is set.
    bool IsQuitRequested() const { return m_QuitRequested; }
    void SetQuitRequested(bool quitRequested) { m_QuitRequested = quitRequested; }

private:
    using Keys = std::bitset<kKeyCodeCount>;

    std::vector<InputAxis> m_Axes;
    Keys m_KeysHeld;
    Keys m_KeysDown;
    Keys m_KeysUp;
    Vector2f m_MousePosition;
    Vector3f m_MouseDelta;
    Vector3f m_Acceleration;
    std::array<float, kJoystickCount* kJoystickAxisCount> m_JoystickAxes = {};
    std::string m_Composition;
    Vector2f m_CompositionCursor;
    bool m_TextFieldInput = false;
    bool m_QuitRequested = false;
};

inline InputManager& GetInputManager() { return *GetManager<InputManager>(); }

} // namespace Nuvak
