// Which of their props fixed things stand on.
#include "Game/Objects/Things.h"

namespace {

constexpr float kReach = 20;   ///< a thing touches what is so near to the top of its prop
constexpr float kSpacing = 90; ///< the least between two props of things that touch

struct Prop {
    const EditableObject* thing;
    int index;
    Vector3 top;
    const EditableObject* structure; ///< the same for all things that hang together
};

std::vector<Prop> FindProps() {
    std::vector<Prop> props;
    for (const EditableObject* thing : Things::FindAll())
        for (int i = 0; !thing->Dynamic && i < thing->PartsHolder->GetChildCount(); ++i)
            props.push_back({thing, i, thing->PartsHolder->GetChild(i)->GetPosition(), thing});
    return props;
}

/// Makes one structure of two.
void Join(std::vector<Prop>& props, const EditableObject* structure, const EditableObject* neighbour) {
    const auto other = std::ranges::find(props, neighbour, &Prop::thing);
    if (other == props.end()) return;
    const EditableObject* const joined = other->structure;
    for (Prop& prop : props)
        if (prop.structure == joined) prop.structure = structure;
}

} // namespace

void Things::ArrangeProps() {
    std::vector<Prop> props = FindProps();
    for (const Prop& prop : props)
        if (const Ref<EditableObject> neighbour = FindNearest(prop.top, kReach, prop.thing))
            Join(props, prop.structure, neighbour);

    std::ranges::stable_sort(props, {}, [](const Prop& prop) { return prop.top.y; });
    std::vector<Prop> chosen; // the shortest first
    for (const Prop& prop : props) {
        const bool isNeeded = std::ranges::none_of(chosen, [&](const Prop& other) {
            return other.structure == prop.structure && Mathf::Abs(other.top.x - prop.top.x) < kSpacing;
        });
        prop.thing->ShowProp(prop.index, isNeeded);
        if (isNeeded) chosen.push_back(prop);
    }
}
