#include "NuvakEngine/Input.h"

#include "Runtime/BaseClasses/ScriptException.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/SuggestName.h"

#include <algorithm>
#include <set>

namespace Nuvak {

static int CheckKey(int keyCode) {
    if (keyCode < 0 || keyCode >= kKeyCodeCount) throw ScriptException("Invalid KeyCode enum.");
    return keyCode;
}

static int CheckKey(std::string_view name) {
    const int keyCode = LookUpKeyCode(name);
    if (keyCode != kKeyNone) return keyCode;
    std::vector<std::string> names;
    for (int code = 1; code < kKeyCodeCount; ++code) names.push_back(KeyCodeToName(code));
    throw ScriptException("Input Key named: " + std::string(name) + " is unknown\nKeys have names like 'left shift'." +
                          SuggestName(name, names));
}

static int GetKeyOfButton(int button) {
    return button >= 0 && button < kKeyCodeCount - kMouseButton0 ? kMouseButton0 + button : kKeyNone;
}

namespace Input {

bool GetKey(int keyCode) { return GetInputManager().IsKeyHeld(CheckKey(keyCode)); }
bool GetKey(std::string_view name) { return GetKey(CheckKey(name)); }
bool GetKeyDown(int keyCode) { return GetInputManager().GetKeyDown(CheckKey(keyCode)); }
bool GetKeyDown(std::string_view name) { return GetKeyDown(CheckKey(name)); }
bool GetKeyUp(int keyCode) { return GetInputManager().GetKeyUp(CheckKey(keyCode)); }
bool GetAnyKeyDown() { return GetInputManager().AnyKeyDown(); }

float GetAxis(std::string_view name) {
    const std::vector<InputAxis>& axes = GetInputManager().GetAxes();
    if (std::ranges::find(axes, name, &InputAxis::name) == axes.end()) {
        std::set<std::string> names;
        for (const InputAxis& axis : axes) names.insert(axis.name);
        ReportWarning("There is no input axis '" + std::string(name) + "'." +
                      SuggestName(name, {names.begin(), names.end()}));
    }
    return GetInputManager().GetAxis(name);
}

bool GetMouseButton(int button) { return GetKey(GetKeyOfButton(button)); }
bool GetMouseButtonUp(int button) { return GetKeyUp(GetKeyOfButton(button)); }

Vector3f GetMousePosition() {
    const Vector2f position = GetInputManager().GetMousePosition();
    return {position.x, position.y, 0};
}

int GetTouchCount() { return GetTouchInput().GetTouchCount(); }

Touch GetTouch(int index) {
    if (index < 0 || index >= GetTouchCount()) throw ScriptException("Index out of bounds.");
    return *GetTouchInput().GetTouch(index);
}

Vector3f GetAcceleration() { return GetInputManager().GetAcceleration(); }

DeviceOrientation GetDeviceOrientation() { return GetScreenManager().GetDeviceOrientation(); }

const std::string& GetCompositionString() { return GetInputManager().GetCompositionString(); }
void SetCompositionCursorPos(Vector2f position) { GetInputManager().SetCompositionCursorPos(position); }

} // namespace Input

} // namespace Nuvak
