#pragma once

#include "Game/Editor/GameHud.h"
#include "Game/Objects/Things.h"
#include "Platform/Folders.h"
#include "Tests/Game/RideFixture.h"

/// The real editor, and a user with a mouse and keys. Pixels count from the top left.
class EditorFixture : public RideFixture {
protected:
    enum Kind { kCrate = 0, kPlank = 1, kRamp = 3, kBridge = 10, kMine = 18 };
    static constexpr Vector2 kMenuTab = {432, 26}, kEditorTab = {592, 26};

    EditorFixture();
    /// Starts the game anew, in the editor.
    void SetUp() override;
    void TearDown() override;

    /// And until the change that it makes is recorded.
    void Click(Vector2 pixel);
    void Click(Tool tool);
    /// One of the buttons at the bottom of a notice.
    void ClickNotice(int index, int count);
    /// Through the points, a frame each. The hand is quick: it has left the first one before a frame has run.
    void Stroke(const std::vector<Vector2>& pixels);
    void Key(int key);

    void EnterEditor();
    /// Gentle hills.
    void DrawLine();
    /// The same, with the first landscape.
    void DrawGround();
    /// From the palette. Null when none was made.
    Ref<EditableObject> Place(int kind, const Vector3& point);
    void Drag(const Ref<EditableObject>& thing, const Vector3& to);
    void SaveAs(const std::string& name);
    /// By its row in a list.
    void Open(int kind, int row);

    /// Counted from the middle of where windows stand.
    static Vector2 InWindow(float x, float y);
    static Vector2 ToPixel(const Vector3& point);
    static Vector2 ToPixel(const Ref<EditableObject>& thing);
    static GameHud& GetHud();
    static EditedLevel& GetLevel() { return *GetHud().Level; }
    /// Of the scene itself, not of what the editor has noted.
    static ScriptArray<LevelObjectRecord> RecordScene();
    static LevelStore ReadOwn(const std::string& fileName);

private:
    const OtherHome m_Home;
};
