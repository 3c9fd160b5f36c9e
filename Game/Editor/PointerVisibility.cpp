#include "Game/Editor/PointerVisibility.h"

#include "Game/Editor/EditorPointer.h"
#include "Game/GameState.h"
#include "Game/Support/LevelPointer.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kEdgeWidth = 100;
constexpr float kEdgeShift = 2.0f / 3; ///< inwards, where the pointer doesn't hide it

void PointerVisibility::Update() {
    const Vector3 position =
        Mathf::Lerp(GetTransform().GetPosition(), LevelPointer::GetPosition(), FollowSpeed * Time::GetDeltaTime());
    GetTransform().SetPosition(position);

    const bool isShown = !GameState::OutlineFinished && GameState::NoHandleHeld && EditorPointer::ReachesLevel();
    const bool isAtStart = position.x < StartMarker->GetPosition().x + kEdgeWidth;
    const bool isAtEdge = isAtStart || position.x > EndMarker->GetPosition().x - kEdgeWidth;
    Companion->SetEnabled(!GameState::OutlineFinished);
    CentreChild->SetEnabled(isShown && !isAtEdge);
    EdgeChild->SetEnabled(isShown && isAtEdge);
    GetTransform(EdgeChild).SetLocalPosition({isAtStart ? kEdgeShift : -kEdgeShift, 0, 0});
}

IMPLEMENT_SCRIPT(PointerVisibility)
