// The levels that come with the game. A .level file is YAML and gives a TextAsset with the bytes of a level file:
//
//   landscape: Desert                      # in which the editor opens it; Mountain by default
//   ground: [[-2200, 0], [-900, 140], [0, -60], [2200, 0]]
//   things:
//     - {Crate: 400}                       # on the ground at this x, tilted with it
//     - {Plank: [900, 60], turn: 22.5, large: true, fixed: true}   # [x, y] of its underside
//     - {Mine: 1200, times: 5, step: 80}   # a row; the step may be [x, y]
//     - {Bridge: -600, to: [-250, 10]}
//
// The ground is a smooth line through its points, from x = -2200 to 2200, that never swings beyond them. What the
// editor couldn't draw or place is a mistake. The level's picture is the file of its name in Pictures, if there is one.

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "NuvakEngine/Game.h"
#include "Runtime/Shaders/TextAsset.h"
#include "Runtime/Utilities/Path.h"
#include "Tools/Import/Importers.h"
#include "Tools/Import/RecipeValues.h"

#include <algorithm>

namespace {

// As the editor draws them.
constexpr float kHalfLength = 2200, kSpacing = 40;
constexpr float kSteepest = 1.7321f; ///< 60 degrees
constexpr std::array<std::string_view, GameState::kLandscapeCount> kLandscapes = {"Mountain", "Desert", "Volcano"};
constexpr const char* kAuthor = "Nuvak";

class Ground {
public:
    explicit Ground(const RecipeValue& text) : m_Points(text.GetPoints(2, 200)) {
        if (m_Points.front().x != -kHalfLength || m_Points.back().x != kHalfLength)
            text.Fail("The ground goes from x = -2200 to 2200.");
        if (std::ranges::adjacent_find(m_Points, std::greater_equal(), &Vector3::x) != m_Points.end())
            text.Fail("The points of the ground go from left to right.");
        if (std::ranges::any_of(m_Points, [](const Vector3& p) { return std::abs(p.y) > GameState::GroundExtent; }))
            text.Fail("The ground is higher or lower than the editor can draw.");
        for (float x = -kHalfLength; x < kHalfLength; x += kSpacing)
            if (std::abs(GetHeight(x + kSpacing) - GetHeight(x)) > kSteepest * kSpacing)
                text.Fail("At x = " + Convert::ToText(x) + " the ground is steeper than the editor can draw.");
    }

    /// In degrees, as the editor tilts what it puts down there.
    float GetTilt(float x) const {
        return RadiansToDegrees(std::atan2(GetHeight(x + kSpacing) - GetHeight(x - kSpacing), 2 * kSpacing));
    }

    float GetHeight(float x) const {
        const auto right = std::ranges::upper_bound(m_Points.begin() + 1, m_Points.end() - 1, x, {}, &Vector3::x);
        const auto i = static_cast<size_t>(right - m_Points.begin()) - 1;
        const float width = right->x - m_Points[i].x, t = ClampToUnitRange((x - m_Points[i].x) / width);
        const float bulge = width * t * (1 - t) * ((1 - t) * GetSlopeAt(i) - t * GetSlopeAt(i + 1));
        return Lerp(m_Points[i].y, right->y, t * t * (3 - 2 * t)) + bulge;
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

/// An x alone means the ground there.
Vector3 ReadPlace(const RecipeValue& value, const Ground& ground, const Vector2f& shift) {
    const float x = (value.IsList() ? value.GetPair().x : value.GetNumber()) + shift.x;
    const float y = value.IsList() ? value.GetPair().y + shift.y : ground.GetHeight(x);
    if (std::abs(x) >= GameState::kThingReachX || y > GameState::kThingReachY || y < ground.GetHeight(x))
        value.Fail("The editor can't put a thing beyond its bounds, or below the ground.");
    return {x, y, 0};
}

float ReadTurn(const RecipeValue& thing) {
    const float turn = thing.GetNumber("turn", 0);
    if (std::fmod(turn, GameState::kTurnStep) != 0) thing.Fail("Things turn in steps of 22.5 degrees.");
    return turn;
}

Vector2f ReadStep(const RecipeValue& thing) {
    const std::optional<RecipeValue> step = thing.Find("step");
    if (!step) return {};
    return step->IsList() ? step->GetPair() : Vector2f{step->GetNumber(), 0};
}

void AddThings(const RecipeValue& thing, const Ground& ground, LevelStore& level) {
    const auto kind = std::ranges::find_if(kThingKinds, [&](const ThingKind& k) { return !!thing.Find(k.name); });
    if (kind == kThingKinds.end()) thing.Fail("This is no kind of thing that can be placed.");
    thing.CheckKeys({std::string(kind->name), "to", "turn", "large", "fixed", "times", "step"});
    const RecipeValue place = *thing.Find(kind->name);
    const std::optional<RecipeValue> farEnd = thing.Find("to");
    const bool isTilted = !place.IsList() && !farEnd && !thing.Find("turn");
    const bool isFixed = thing.IsSet("fixed") || kind->isAlwaysFixed;

    for (int i = 0; i < thing.GetCount("times", 1, GameState::kMostWeight, 1); ++i) {
        const Vector2f shift = ReadStep(thing) * static_cast<float>(i);
        const Vector3 position = ReadPlace(place, ground, shift);
        ThingName name{.kind = static_cast<int>(kind - kThingKinds.begin()), .serial = level.Records.GetLength()};
        if (farEnd) name.farEnd = ThingName::FarEnd{ReadPlace(*farEnd, ground, shift)};
        level.Records.Push({.Name = name.ToText(),
                            .Value = level.GetLandscape(),
                            .Position = position,
                            .Euler = {0, 0, isTilted ? ground.GetTilt(position.x) : ReadTurn(thing)},
                            .Flag = !isFixed,
                            .Scale = thing.IsSet("large") ? kLargeThingScale : kSmallThingScale});
    }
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
        for (const RecipeValue& thing : things->GetItems(0, GameState::kMostWeight, "a list of things"))
            AddThings(thing, ground, level);
    if (const std::string fault = level.FindFault(); !fault.empty()) text.Fail(fault);
    return level;
}

} // namespace

static std::vector<Object*> ImportLevel(const ImportedFile& file) {
    const TextNode text = ParseText(file.bytes, file.path, file.errors);
    const RecipeValue::Names noNames;
    const std::string name = StripExtension(GetFileNamePart(file.path));
    LevelStore level = ReadLevel({text, noNames}, name);
    file.ReadOtherFile(level.Data, GetParentPath(file.path) + "/Pictures/" + name + ".jpg");
    auto* const asset = CreateObject<TextAsset>();
    asset->SetScriptText(level.ToBytes(), true);
    return {asset};
}

void AddGameImporters(std::vector<Importer>& importers) { importers.push_back({"level", &ImportLevel}); }
