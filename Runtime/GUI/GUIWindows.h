// Scripts only declare their windows. The manager calls their functions later, each in a pass of its own, with the look
// that held at the declaration.
#pragma once

#include "Runtime/GUI/GUI.h"
#include "Runtime/GUI/GUIOwner.h"

#include <memory>
#include <vector>

namespace Nuvak {

/// Holds copies of all that it was declared with, since those may have been locals.
struct GUIWindowRecord : GUIOwner {
    int id = 0;
    int scriptID = 0; ///< the component that declared it
    GUIWindowCallback function;
    Rectf rect;
    Matrix4x4f matrix;
    GUILook look;
    GUIStyle style;
    bool hasFrame = false; ///< false for no style
    std::string titleText;
    Ref<Texture> titleImage;
    bool isDeclared = false; ///< since the last layout began
    bool wasDragged = false; ///< the next declaration is told of it, and doesn't set the rectangle

    bool ContainsScreenPoint(Vector2f point) const;
    /// Draws it and calls its function, in a pass that has begun.
    void Run();
};

class GUIWindowRegistry {
public:
    int focusedID = GUI::kNoWindow;

    /// Null when there is none.
    GUIWindowRecord* Find(int id) const;
    /// The one in front at a point of the screen, or null.
    GUIWindowRecord* FindAt(Vector2f point) const;
    /// A new one stands behind the others.
    GUIWindowRecord& FindOrAdd(int id);

    /// Front to back.
    const std::vector<std::unique_ptr<GUIWindowRecord>>& GetWindows() const { return m_Windows; }
    /// A window that isn't there is reported.
    void MoveToEnd(int id, bool toFront);

    /// The window that gets an input event, or null. A press focuses the one under the pointer, and brings it to front.
    GUIWindowRecord* ChooseReceiver(const InputEvent& event);

    /// Around the layout event: windows that aren't declared in between are closed.
    void BeginDeclarations();
    void EndDeclarations();

private:
    std::vector<std::unique_ptr<GUIWindowRecord>> m_Windows;
    int m_PressedID = GUI::kNoWindow; // gets the drags and the release too, whichever has the focus by then
};

} // namespace Nuvak
