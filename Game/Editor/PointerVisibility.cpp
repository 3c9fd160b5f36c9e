#include "Game/Editor/PointerVisibility.h"

#include "Game/Editor/EditorPointer.h"
#include "Game/GameState.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kEdgeWidth = 100;
constexpr float kEdgeShift = 2.0f / 3; ///< inwards, where the pointer doesn't hide it

void PointerVisibility::Update() {
    const Vector3 position =
        Mathf::Lerp(GetTransform().GetPosition(), EditorPointer::GetLevelPoint(), FollowSpeed * Time::GetDeltaTime());
    GetTransform().SetPosition(position);

    const bool isShown = !GameState::EditMode && GameState::ButtonTouchActive && EditorPointer::ReachesLevel();
    const bool isAtStart = position.x < StartMarker->GetPosition().x + kEdgeWidth;
    const bool isAtEdge = isAtStart || position.x > EndMarker->GetPosition().x - kEdgeWidth;
    Companion->SetEnabled(!GameState::EditMode);
    CentreChild->SetEnabled(isShown && !isAtEdge);
    EdgeChild->SetEnabled(isShown && isAtEdge);
    GetTransform(EdgeChild).SetLocalPosition({isAtStart ? kEdgeShift : -kEdgeShift, 0, 0});
}

IMPLEMENT_SCRIPT(PointerVisibility)
