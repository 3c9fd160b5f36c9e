#include "Game/Objects/Things.h"

#include "Game/GameState.h"
#include "Game/GameTexts.h"
#include "Game/Levels/LevelBuilder.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Game/Objects/ChainBuilder.h"

#include <map>
#include <ranges>

namespace {

Ref<EditableObject> Create(const ThingName& name, const Vector3& position, const Quaternion& rotation) {
    const ThingKind& kind = kThingKinds.at(static_cast<size_t>(name.kind));
    const Ref<GameObject> object =
        Script::Instantiate(LevelBuilder::Get()->Things[name.kind].Prefab, position, rotation);
    object->SetName(ThingName{.kind = name.kind, .serial = name.serial}.ToText());
    if (kind.isAlwaysFixed) // a bridge has two ends
        for (const Ref<EditableObject>& part : Script::GetComponentsInChildren<EditableObject>(object))
            part->FixForGood();
    const Ref<EditableObject> thing = Script::GetComponent<EditableObject>(object);
    thing->CounterWeight = kind.weight;
    return thing;
}

} // namespace

Ref<EditableObject> Things::Place(const LevelObjectRecord& record) {
    const ThingName name = ThingName::Parse(record.Name).value();
    const Ref<EditableObject> thing = Create(name, record.Position, EulerDegreesToQuaternion(record.Euler));
    thing->FollowsPointer = thing->Selected = false;
    thing->GetTransform().SetLocalScale(Vector3::kOne * record.Scale);
    if (!record.IsLoose() && !thing->StartsFixed) thing->SetVariant();
    if (thing->Stretchable) {
        const ThingName::FarEnd farEnd = name.farEnd.value_or(ThingName::FarEnd{record.Position, true});
        thing->Chain->Upward = farEnd.linkFlag;
        thing->StretchTo(farEnd.position);
    }
    return thing;
}

Ref<EditableObject> Things::PlaceNew(int kind, int serial, const Vector3& position) {
    const Ref<EditableObject> thing = Create({.kind = kind, .serial = serial}, position, {});
    GameState::Selection.clear();
    thing->Select();
    return thing;
}

ScriptArray<Ref<EditableObject>> Things::FindAll() {
    std::multimap<int, Ref<EditableObject>> things;
    for (const Ref<GameObject>& object : Script::FindGameObjectsWithTag(GameTexts::kThingTag))
        things.emplace(ThingName::Parse(object->GetName()).value_or(ThingName()).serial,
                       Script::GetComponent<EditableObject>(object));
    const auto sorted = std::views::values(things);
    return {sorted.begin(), sorted.end()};
}

Ref<EditableObject> Things::FindNearest(const Vector3& point, float reach, const EditableObject* except) {
    Ref<EditableObject> nearest;
    float leastDistance = kInfinity;
    for (const Ref<Collider>& collider : Physics::OverlapSphere(point, reach)) {
        const Ref<EditableObject> thing = Script::GetComponent<EditableObject>(collider);
        if (!thing || thing.Get() == except) continue;
        const Vector3 middle = thing->GetTransform().TransformPoint(thing->GetComponent<BoxCollider>()->GetCenter());
        if (Distance(point, middle) >= leastDistance) continue;
        leastDistance = Distance(point, middle);
        nearest = thing;
    }
    return nearest;
}

void Things::RemoveAll() {
    for (const Ref<EditableObject>& thing : FindAll()) {
        Script::DestroyImmediate(thing->Anchor);
        Script::DestroyImmediate(thing->GetGameObject());
    }
}
