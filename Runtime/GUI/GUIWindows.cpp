#include "Runtime/GUI/GUIWindows.h"

#include "Runtime/GUI/GUIState.h"
#include "Runtime/Utilities/LogReporter.h"

namespace Nuvak {

namespace {

struct WindowDragState : GUIControlState {
    Vector2f grip; ///< from the window's corner to the pointer, on the screen
};

Vector2f Unproject(const Matrix4x4f& matrix, Vector2f point) {
    Matrix4x4f inverse;
    InvertMatrix4x4(matrix, inverse);
    return ProjectPoint(inverse, point);
}

} // namespace

bool GUIWindowRecord::ContainsScreenPoint(Vector2f point) const { return Contains(rect, Unproject(matrix, point)); }

void GUIWindowRecord::Run() {
    GUIPass& pass = GetGUIPass();
    pass.window = this;
    pass.look = look;
    look.skin->MakeCurrent();
    pass.clip.SetMatrix(matrix);
    if (pass.event.type == kLayoutEvent) layout.FitRootToWindow(style, hasFrame, GetSize(rect));
    if (pass.event.type == kRepaintEvent) {
        const bool isHover = pass.IsUnderPointer(rect);
        if (isHover) GUIUtility::SetMouseUsed(true);
        if (hasFrame)
            style.Draw(rect, {titleText, titleImage},
                       {.isHover = isHover, .on = id == GetGUIState().windows.focusedID});
    }
    pass.clip.Push(rect);
    const GUIWindowCallback running = function; // which may declare this window anew
    running(id);
    pass.clip.Pop();
}

GUIWindowRecord* GUIWindowRegistry::Find(int id) const {
    const auto found = std::ranges::find(m_Windows, id, &GUIWindowRecord::id);
    return found == m_Windows.end() ? nullptr : found->get();
}

GUIWindowRecord* GUIWindowRegistry::FindAt(Vector2f point) const {
    const auto found =
        std::ranges::find_if(m_Windows, [&](auto& window) { return window->ContainsScreenPoint(point); });
    return found == m_Windows.end() ? nullptr : found->get();
}

GUIWindowRecord& GUIWindowRegistry::FindOrAdd(int id) {
    if (GUIWindowRecord* const window = Find(id)) return *window;
    GUIWindowRecord& window = *m_Windows.emplace_back(std::make_unique<GUIWindowRecord>());
    window.id = id;
    return window;
}

void GUIWindowRegistry::MoveToEnd(int id, bool toFront) {
    const auto window = std::ranges::find(m_Windows, id, &GUIWindowRecord::id);
    if (window == m_Windows.end()) return ReportMessage("Can't find window with ID " + std::to_string(id));
    if (toFront)
        std::rotate(m_Windows.begin(), window, window + 1);
    else
        std::rotate(window, window + 1, m_Windows.end());
}

GUIWindowRecord* GUIWindowRegistry::ChooseReceiver(const InputEvent& event) {
    const bool isKey = event.type == kKeyDownEvent || event.type == kKeyUpEvent;
    if (isKey) return Find(focusedID);
    if (event.type != kMouseDownEvent && GUIUtility::GetHotControl() != 0) return Find(m_PressedID);

    GUIWindowRecord* const window = FindAt(event.mousePosition);
    if (event.type == kMouseDownEvent) {
        focusedID = m_PressedID = window ? window->id : GUI::kNoWindow;
        if (window) MoveToEnd(focusedID, true);
    }
    return window;
}

void GUIWindowRegistry::BeginDeclarations() {
    for (const auto& window : m_Windows) window->isDeclared = false;
}

void GUIWindowRegistry::EndDeclarations() {
    std::erase_if(m_Windows, [](const auto& window) {
        if (!window->isDeclared) GetGUIState().ForgetControls(*window);
        return !window->isDeclared;
    });
}

Rectf GUI::Window(int windowID, const Rectf& position, const GUIWindowCallback& function,
                  const GUIControlContent& title, const GUIStyle& style) {
    const GUIPass& pass = GetGUIPass();
    GUIWindowRecord& window = GetGUIState().windows.FindOrAdd(windowID);
    if (!std::exchange(window.wasDragged, false)) window.rect = position;
    window.scriptID = pass.scriptID;
    window.function = function;
    window.matrix = pass.clip.GetMatrix();
    window.look = pass.look;
    window.style = style;
    window.hasFrame = !style.IsNone();
    window.titleText = title.text;
    window.titleImage = const_cast<Texture*>(title.image);
    window.isDeclared = true;
    return window.rect;
}

void GUI::WindowDragArea(const Rectf& position) {
    GUIPass& pass = GetGUIPass();
    if (!pass.window) return ReportMessage("A drag area can only be used inside a window function.");
    GUIWindowRecord& window = *pass.window;
    const int controlID = GUIUtility::GetControlID(FocusType::Passive);
    const InputEventType type = pass.event.GetTypeForControl(controlID);
    const int hotControl = GUIUtility::GetHotControl();
    const Vector2f pointer = pass.clip.GetAbsoluteMousePosition();

    if (type == kMouseDownEvent && hotControl == 0 && Contains(position, pass.event.mousePosition)) {
        GUIUtility::SetHotControl(controlID);
        GetGUIState().focus.KeepControl();
        GUIUtility::GetStateObject<WindowDragState>(controlID).grip =
            pointer - ProjectPoint(window.matrix, GetCorner(window.rect));
    } else if (type == kMouseDragEvent && hotControl == controlID) {
        const Vector2f grip = GUIUtility::GetStateObject<WindowDragState>(controlID).grip;
        window.rect = MakeRect(Unproject(window.matrix, pointer - grip), GetSize(window.rect));
        window.wasDragged = true;
    } else if (type == kMouseUpEvent && hotControl == controlID)
        GUIUtility::SetHotControl(0);
    else
        return;
    pass.event.Use();
}

void GUI::BringWindowToFront(int windowID) {
    GUIUtility::CheckOnGUI();
    GetGUIState().windows.MoveToEnd(windowID, true);
}

void GUI::BringWindowToBack(int windowID) {
    GUIUtility::CheckOnGUI();
    GetGUIState().windows.MoveToEnd(windowID, false);
}

void GUI::FocusWindow(int windowID) {
    GUIUtility::CheckOnGUI();
    GetGUIState().windows.focusedID = windowID;
}

} // namespace Nuvak
