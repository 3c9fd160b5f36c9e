#include "Game/Editor/TouchButtonObject.h"

#include "Game/Editor/DrawingTool.h"
#include "Game/Editor/EditorPointer.h"
#include "Game/GameState.h"
#include "Game/Support/LevelPointer.h"
#include "Runtime/Scripting/ImplementScript.h"

void TouchButtonObject::Update() {
    if (IsPressed()) SetHeld(true);
    if (m_Held && !LevelPointer::IsHeld()) SetHeld(false);
    if (m_Held) DragToPointer();
}

bool TouchButtonObject::IsPressed() const {
    const std::optional<Vector2> press = EditorPointer::GetPress();
    if (!press || GameState::OutlineFinished) return false;
    const Vector3 offset = LevelPointer::ToLevel(*press) - GetTransform().GetPosition();
    return HitBox.Contains(offset.x, offset.y);
}

void TouchButtonObject::SetHeld(bool isHeld) {
    m_Held = isHeld;
    GameState::NoHandleHeld = !isHeld;
    MarkerChild->SetEnabled(isHeld);
}

/// Most people begin their line on the start marker. It lets go where the board begins, and the stroke goes on.
void TouchButtonObject::DragToPointer() {
    const Vector3 pointer = LevelPointer::GetPosition();
    Vector3 position = GetTransform().GetPosition();
    if (pointer.x > position.x + DrawingTool::kMargin) return SetHeld(false);
    position.y = Mathf::Clamp(pointer.y, -GameState::kThingReachY, GameState::kThingReachY);
    GetTransform().SetPosition(position);
}

IMPLEMENT_SCRIPT(TouchButtonObject)
