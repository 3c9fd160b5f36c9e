#pragma once

#include "Game/Editor/BoxSizingTool.h"
#include "Game/Editor/EditedLevel.h"
#include "Game/Objects/EditableObject.h"

/// Gives a touch on the level to the thing or the group that it is meant for, and minds the keys that work on the
/// selection. A click beside all things lets go of the selection, and a double click there fetches the bike.
class ThingPicker : public Script {
public:
    Ref<EditedLevel> Level;
    Ref<BoxSizingTool> GroupBox;
    SCRIPT_FIELDS(Level, GroupBox)

    void Update();

private:
    enum class Grip { None, Background, Thing, Group };

    void ReadKeys() const;
    void Press(Vector2 screenPoint);
    void Drag(bool isLastStep);
    void Release();
    /// Whether the last touch has been one so far.
    bool IsClick() const { return !m_HasMoved && !m_WasJoined; }

    Grip m_Grip = Grip::None;
    Ref<EditableObject> m_Thing;
    Vector2 m_PressPoint;
    float m_PressTime = 0;
    bool m_HasMoved = false;
    bool m_WasJoined = false; ///< by another finger, as for zooming
    bool m_WasAtWork = false; ///< in the last frame: see GameState::IsEditorAtWork
};
