// The levels that come with the game. A .level file is YAML and gives a TextAsset with the bytes of a level file:
//
//   landscape: Desert                      # in which the editor opens it; Mountain by default
//   ground: [[-2200, 0], [-900, 140], [0, -60], [2200, 0]]
//   things:
//     - {Crate: 400}
//     - {Plank: [900, 60], turn: 22.5, large: true, fixed: true}
//     - {Bridge: -600, to: [-250, 10]}
//
// The ground is a smooth line through its points, from x = -2200 to 2200, that never swings beyond them. A thing stands
// at [x, height of its underside above the ground there]. With x alone it sits on the ground, and is tilted to it
// unless it is turned or has two ends.

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Runtime/Shaders/TextAsset.h"
#include "Runtime/Utilities/Path.h"
#include "Tools/Import/Importers.h"
#include "Tools/Import/RecipeValues.h"

#include <algorithm>

namespace {

// As the editor draws them.
constexpr float kHalfLength = 2200, kSpacing = 40;
constexpr std::array<std::string_view, GameState::kLandscapeCount> kLandscapes = {"Mountain", "Desert", "Volcano"};
constexpr const char* kAuthor = "Ridgeline Rider";

class Ground {
public:
    explicit Ground(const RecipeValue& text) : m_Points(text.GetPoints(2, 200)) {
        if (m_Points.front().x != -kHalfLength || m_Points.back().x != kHalfLength)
            text.Fail("The ground goes from x = -2200 to 2200.");
        if (std::ranges::adjacent_find(m_Points, std::greater_equal(), &Vector3::x) != m_Points.end())
            text.Fail("The points of the ground go from left to right.");
        if (std::ranges::any_of(m_Points, [](const Vector3& p) { return std::abs(p.y) > GameState::GroundExtent; }))
            text.Fail("The ground is higher or lower than the editor can draw.");
    }

    float GetHeight(float x) const {
        const auto right = std::ranges::upper_bound(m_Points.begin() + 1, m_Points.end() - 1, x, {}, &Vector3::x);
        const auto i = static_cast<size_t>(right - m_Points.begin()) - 1;
        const float width = right->x - m_Points[i].x, t = ClampToUnitRange((x - m_Points[i].x) / width);
        const float bulge = width * t * (1 - t) * ((1 - t) * GetSlopeAt(i) - t * GetSlopeAt(i + 1));
        return Lerp(m_Points[i].y, right->y, t * t * (3 - 2 * t)) + bulge;
    }

    /// In degrees, across a step of the outline to either side.
    float GetTilt(float x) const {
        return RadiansToDegrees(std::atan2(GetHeight(x + kSpacing) - GetHeight(x - kSpacing), 2 * kSpacing));
    }

private:
    float GetSlopeAfter(size_t i) const {
        const Vector3 step = m_Points[i + 1] - m_Points[i];
        return step.y / step.x;
    }

    /// Level at crests, dips and ends. Between them the harmonic mean of both sides, which can't overshoot.
    float GetSlopeAt(size_t i) const {
        if (i == 0 || i + 1 == m_Points.size()) return 0;
        const float before = GetSlopeAfter(i - 1), after = GetSlopeAfter(i);
        return before * after > 0 ? 2 * before * after / (before + after) : 0;
    }

    std::vector<Vector3> m_Points;
};

int ReadLandscape(const RecipeValue& level) {
    const std::optional<RecipeValue> name = level.Find("landscape");
    if (!name) return 0;
    const auto found = std::ranges::find(kLandscapes, name->GetText().scalar);
    if (found == kLandscapes.end()) name->Fail("The landscapes are Mountain, Desert and Volcano.");
    return static_cast<int>(found - kLandscapes.begin());
}

LevelObjectRecord ReadThing(const RecipeValue& thing, const Ground& ground, const LevelStore& level) {
    const auto kind = std::ranges::find_if(kThingKinds, [&](const ThingKind& k) { return !!thing.Find(k.name); });
    if (kind == kThingKinds.end()) thing.Fail("This is no kind of thing that can be placed.");
    thing.CheckKeys({std::string(kind->name), "to", "turn", "large", "fixed"});

    const auto place = [&](const RecipeValue& value) {
        const Vector2f point = value.IsList() ? value.GetPair() : Vector2f{value.GetNumber(), 0};
        return Vector3{point.x, ground.GetHeight(point.x) + point.y, 0};
    };
    ThingName name{.kind = static_cast<int>(kind - kThingKinds.begin()), .serial = level.Records.GetLength()};
    if (const std::optional<RecipeValue> farEnd = thing.Find("to")) name.farEnd = {place(*farEnd), true};
    const RecipeValue where = *thing.Find(kind->name);
    const float tilt = where.IsList() || name.farEnd ? 0 : ground.GetTilt(where.GetNumber());
    return {.Name = name.ToText(),
            .Value = level.HeaderInt,
            .Position = place(where),
            .Euler = {0, 0, thing.GetNumber("turn", tilt)},
            .Flag = !thing.IsSet("fixed"),
            .Scale = thing.IsSet("large") ? kLargeThingScale : kSmallThingScale};
}

LevelStore ReadLevel(const RecipeValue& text, const std::string& name) {
    text.CheckKeys({"landscape", "ground", "things"});
    const std::optional<RecipeValue> points = text.Find("ground");
    if (!points) text.Fail("A level needs a ground.");
    const Ground ground(*points);

    LevelStore level(ToLevelFileName(name));
    level.HeaderInt = ReadLandscape(text);
    level.Trailer = kAuthor;
    for (float x = -kHalfLength; x <= kHalfLength; x += kSpacing) level.Points.Push({x, ground.GetHeight(x), 0});
    if (const std::optional<RecipeValue> things = text.Find("things"))
        for (const RecipeValue& thing : things->GetItems(0, GameState::HudSetting, "a list of things"))
            level.Records.Push(ReadThing(thing, ground, level));
    if (const std::string fault = level.FindFault(); !fault.empty()) text.Fail(fault);
    return level;
}

} // namespace

std::vector<Object*> ImportLevel(const ImportedFile& file) try {
    const TextNode text = ParseText(file.bytes, file.path, file.errors);
    const RecipeValue::Names noNames;
    const LevelStore level = ReadLevel({text, noNames}, StripExtension(GetFileNamePart(file.path)));
    auto* const asset = CreateObject<TextAsset>();
    asset->SetBytes(level.ToBytes());
    return {asset};
} catch (const RecipeMistake& mistake) {
    file.errors.Add(mistake.place, mistake.message);
    return {};
}
