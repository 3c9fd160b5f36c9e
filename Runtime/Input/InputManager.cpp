#include "Runtime/Input/InputManager.h"

#include "Runtime/BaseClasses/ImplementClass.h"

#include <algorithm>
#include <cmath>

namespace Nuvak {

namespace {

bool Contains(const std::bitset<kKeyCodeCount>& keys, int keyCode) {
    return keyCode > kKeyNone && keyCode < kKeyCodeCount && keys[static_cast<size_t>(keyCode)];
}

std::vector<InputAxis> MakeDefaultAxes() {
    const auto keys = [](const char* name, int positive, int negative, int altPositive, int altNegative) {
        return InputAxis{.name = name,
                         .positiveButton = positive,
                         .negativeButton = negative,
                         .altPositiveButton = altPositive,
                         .altNegativeButton = altNegative,
                         .gravity = 3,
                         .sensitivity = 3,
                         .snap = true};
    };
    // 1 while a button is held.
    const auto button = [](const char* name, int positive, int altPositive = kKeyNone) {
        return InputAxis{.name = name,
                         .positiveButton = positive,
                         .altPositiveButton = altPositive,
                         .gravity = 1000,
                         .sensitivity = 1000};
    };
    const auto movement = [](const char* name, InputAxisType type, int axis) {
        return InputAxis{.name = name, .dead = 0, .type = type, .axis = axis};
    };
    const auto joystick = [](const char* name, int axis, bool invert) {
        return InputAxis{
            .name = name, .dead = 0.19f, .sensitivity = 1, .invert = invert, .type = kJoystickAxis, .axis = axis};
    };
    return {
        keys("Horizontal", kKeyRight, kKeyLeft, 'd', 'a'),
        keys("Vertical", kKeyUp, kKeyDown, 'w', 's'),
        button("Fire1", kKeyLeftCtrl, kMouseButton0),
        button("Fire2", kKeyLeftAlt, kMouseButton0 + 1),
        button("Fire3", kKeyLeftCmd, kMouseButton0 + 2),
        button("Jump", kKeySpace),
        movement("Mouse X", kMouseAxis, 0),
        movement("Mouse Y", kMouseAxis, 1),
        movement("Mouse ScrollWheel", kMouseAxis, 2),
        movement("Window Shake X", kWindowShakeAxis, 0),
        movement("Window Shake Y", kWindowShakeAxis, 1),
        joystick("Horizontal", 0, false),
        joystick("Vertical", 1, true),
        button("Fire1", kJoystickButton0),
        button("Fire2", kJoystickButton0 + 1),
        button("Fire3", kJoystickButton0 + 2),
        button("Jump", kJoystickButton0 + 3),
    };
}

bool JoystickAxisExists(int joystick, int axis) {
    return joystick >= 0 && joystick < kJoystickCount && axis >= 0 && axis < kJoystickAxisCount;
}

size_t GetJoystickAxisIndex(int joystick, int axis) { return size_t(joystick * kJoystickAxisCount + axis); }

std::vector<EnumName> ListKeyNames() {
    std::vector<EnumName> names;
    for (int code = kKeyNone; code < kKeyCodeCount; ++code)
        if (const std::string& name = KeyCodeToName(code); !name.empty()) names.push_back({name, code});
    return names;
}

float MoveTowardsZero(float value, float step) {
    return value > 0 ? std::max(value - step, 0.0f) : std::min(value + step, 0.0f);
}

} // namespace

void InputAxis::Update(const InputManager& input, float deltaTime) {
    switch (type) {
    case kKeyAxis: UpdateFromKeys(input, deltaTime); return;
    case kMouseAxis: {
        const Vector3f& delta = input.GetMouseDelta();
        value = sensitivity * (axis == 0 ? delta.x : axis == 1 ? delta.y : delta.z);
        return;
    }
    case kJoystickAxis: {
        const float position = std::clamp(input.GetJoystickAxis(joystick, axis) * sensitivity, -1.0f, 1.0f);
        const float beyondDead = std::abs(position) - dead;
        value = beyondDead > 0 ? std::copysign(beyondDead / (1 - dead), position) : 0;
        return;
    }
    case kWindowShakeAxis: return; // nobody shakes a window here
    }
}

void InputAxis::UpdateFromKeys(const InputManager& input, float deltaTime) {
    const bool isPositive = input.IsKeyHeld(positiveButton) || input.IsKeyHeld(altPositiveButton);
    const bool isNegative = input.IsKeyHeld(negativeButton) || input.IsKeyHeld(altNegativeButton);
    if (isPositive && isNegative) return;
    if (!isPositive && !isNegative) {
        value = MoveTowardsZero(value, gravity * deltaTime);
        return;
    }

    const float direction = isPositive ? 1 : -1;
    float towards = value * direction;
    if (towards < 0 && snap) {
        value = 0;
        return;
    }
    towards += sensitivity * deltaTime;
    if (towards < 0) towards += gravity * deltaTime;
    value = direction * std::min(towards, 1.0f);
}

InputManager::InputManager() : m_Axes(MakeDefaultAxes()) {}

void InputManager::SetKeyState(int keyCode, bool isPressed) {
    if (keyCode <= kKeyNone || keyCode >= kKeyCodeCount) return;
    const auto key = static_cast<size_t>(keyCode);
    if (m_KeysHeld[key] == isPressed) return;
    m_KeysHeld[key] = isPressed;
    (isPressed ? m_KeysDown : m_KeysUp)[key] = true;
}

void InputManager::MoveMouse(Vector2f position, Vector2f delta) {
    m_MousePosition = position;
    m_MouseDelta = {delta.x, delta.y, m_MouseDelta.z};
}

void InputManager::ProcessInput(float deltaTime) {
    for (InputAxis& axis : m_Axes) axis.Update(*this, deltaTime);
}

void InputManager::EndFrame() {
    m_KeysDown.reset();
    m_KeysUp.reset();
    m_MouseDelta = {};
}

void InputManager::ResetInputAxes() {
    for (InputAxis& axis : m_Axes) axis.value = 0;
    m_KeysHeld.reset();
    m_JoystickAxes = {};
    EndFrame();
}

bool InputManager::IsKeyHeld(int keyCode) const {
    return Contains(m_KeysHeld, keyCode) || Contains(m_KeysDown, keyCode);
}

bool InputManager::GetKeyDown(int keyCode) const { return Contains(m_KeysDown, keyCode); }
bool InputManager::GetKeyUp(int keyCode) const { return Contains(m_KeysUp, keyCode); }

float InputManager::GetAxis(std::string_view name) const {
    float furthest = 0;
    for (const InputAxis& axis : m_Axes)
        if (axis.name == name && std::abs(axis.GetValue()) > std::abs(furthest)) furthest = axis.GetValue();
    return furthest;
}

float InputManager::GetJoystickAxis(int joystick, int axis) const {
    return JoystickAxisExists(joystick, axis) ? m_JoystickAxes[GetJoystickAxisIndex(joystick, axis)] : 0;
}

void InputManager::SetJoystickAxis(int joystick, int axis, float value) {
    if (JoystickAxisExists(joystick, axis)) m_JoystickAxes[GetJoystickAxisIndex(joystick, axis)] = value;
}

template <class TransferFunction> void InputAxis::Transfer(TransferFunction& transfer) {
    const auto transferButton = [&](int& button, const char* fieldName) {
        std::string keyName = KeyCodeToName(button);
        transfer.Transfer(keyName, fieldName);
        if constexpr (requires { transfer.SetNames({}); }) transfer.SetNames({&ListKeyNames});
        button = LookUpKeyCode(keyName);
    };
    transfer.Transfer(name, "m_Name");
    transfer.Transfer(descriptiveName, "descriptiveName");
    transfer.Transfer(descriptiveNegativeName, "descriptiveNegativeName");
    transferButton(negativeButton, "negativeButton");
    transferButton(positiveButton, "positiveButton");
    transferButton(altNegativeButton, "altNegativeButton");
    transferButton(altPositiveButton, "altPositiveButton");
    transfer.Transfer(gravity, "gravity");
    transfer.Transfer(dead, "dead");
    transfer.Transfer(sensitivity, "sensitivity");
    transfer.Transfer(snap, "snap");
    transfer.Transfer(invert, "invert");
    transfer.Align();
    transfer.Transfer(type, "type");
    transfer.Transfer(axis, "axis");
    transfer.Transfer(joystick, "joyNum");
}

template <class TransferFunction> void InputManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Axes, "m_Axes");
}

IMPLEMENT_CLASS(InputManager)

} // namespace Nuvak
