#include "Game/Editor/BoxSizingTool.h"

#include "Game/Editor/EditorPointer.h"
#include "Game/Editor/ThingSelection.h"
#include "Game/GameState.h"
#include "Game/Support/LevelPointer.h"
#include "NuvakEngine/Rendering.h"
#include "Runtime/Scripting/ImplementScript.h"

namespace {

constexpr float kMargin = 100, kLeastSize = 600;
constexpr float kDepth = 300, kFlatDepth = 1; ///< flat while Shift is held: then the things in it are meant

bool IsGroupSelected() { return GameState::Selection.size() > 1; }

/// A bridge comes along whole.
ScriptArray<Ref<EditableObject>> GetMembers() {
    ScriptArray<Ref<EditableObject>> members = ThingSelection::GetAll();
    for (const Ref<EditableObject>& thing : ThingSelection::GetAll())
        if (const Ref<EditableObject> other = thing->GetOtherEnd(); other && std::ranges::count(members, other) == 0)
            members.Push(other);
    return members;
}

struct Extent {
    Vector3 middle, half;
};

/// Of their origins.
Extent Measure(const ScriptArray<Ref<EditableObject>>& things) {
    Vector3 low = things[0]->GetTransform().GetPosition(), high = low;
    for (const Ref<EditableObject>& thing : things) {
        low = Min(low, thing->GetTransform().GetPosition());
        high = Max(high, thing->GetTransform().GetPosition());
    }
    return {(low + high) / 2, (high - low) / 2};
}

float ClampToReach(float middle, float half, float limit) {
    const float reach = Mathf::Max(limit - half, 0);
    return Mathf::Clamp(middle, -reach, reach);
}

} // namespace

void BoxSizingTool::LateUpdate() {
    GetComponent<Renderer>()->SetEnabled(IsGroupSelected());
    if (!IsGroupSelected()) return Destroy(std::exchange(m_GroupBox, nullptr));
    const auto [middle, half] = Measure(GetMembers());
    GetTransform().SetLocalTRS(
        middle, {},
        {Mathf::Max(2 * (half.x + kMargin), kLeastSize), Mathf::Max(2 * (half.y + kMargin), kLeastSize), 1});
    if (!m_GroupBox) {
        m_GroupBox = AddComponent<BoxCollider>(GetGameObject());
        m_GroupBox->SetIsTrigger(true);
    }
    const Vector3 size = {1, 1, EditorPointer::IsShiftHeld() ? kFlatDepth : kDepth};
    if (m_GroupBox->GetSize() != size) m_GroupBox->SetSize(size);
}

bool BoxSizingTool::Contains(const Vector3& levelPoint) const {
    const Vector3 local = GetTransform().InverseTransformPoint(levelPoint);
    return IsGroupSelected() && Mathf::Abs(local.x) <= 0.5f && Mathf::Abs(local.y) <= 0.5f;
}

void BoxSizingTool::UpdatePointer(const Vector3& levelPoint) {
    m_GrabOffset = levelPoint - GetTransform().GetPosition();
}

void BoxSizingTool::DragHandles() {
    if (!IsGroupSelected()) return;
    const ScriptArray<Ref<EditableObject>> members = GetMembers();
    const auto [middle, half] = Measure(members);
    const Vector3 target = LevelPointer::GetPosition() - m_GrabOffset;
    const Vector3 way = {ClampToReach(target.x, half.x, GameState::kThingReachX) - middle.x,
                         ClampToReach(target.y, half.y, GameState::kThingReachY) - middle.y, 0};
    for (const Ref<EditableObject>& thing : members) thing->MoveBy(way);
}

void BoxSizingTool::EndPointer() const {
    if (LevelPointer::GetScreenPoint().y < EditableObject::kToolbarHeight) ThingSelection::RemoveAll();
}

IMPLEMENT_SCRIPT(BoxSizingTool)
