#include "Game/Levels/ThingName.h"

#include "Game/Levels/ThingKinds.h"
#include "NuvakEngine/Convert.h"
#include "Runtime/Utilities/Text.h"

#include <charconv>

namespace {

constexpr char kIndexSeparator = '-', kPartSeparator = '#';
constexpr std::string_view kTrue = "T", kFalse = "F";

/// Takes "-17" off the front of a name's rest. There are no numbers below zero.
std::optional<int> TakeIndex(std::string_view& rest) {
    int index = 0;
    const char* const last = rest.data() + rest.size();
    if (!rest.starts_with(kIndexSeparator)) return {};
    const auto [end, error] = std::from_chars(rest.data() + 1, last, index);
    if (error != std::errc() || index < 0 || (end != last && *end != kIndexSeparator)) return {};
    rest = {end, last};
    return index;
}

} // namespace

std::optional<ThingName> ThingName::Parse(std::string_view name) {
    const std::vector<std::string> parts = SplitString(name, kPartSeparator);
    if (parts.size() != 1 && parts.size() != 5) return {};
    std::string_view indices = parts[0];
    indices.remove_prefix(std::min(indices.find(kIndexSeparator), indices.size()));
    const std::optional<int> kind = TakeIndex(indices);
    if (!kind || *kind >= std::ssize(kThingKinds)) return {};

    ThingName thing = {.kind = *kind, .serial = TakeIndex(indices).value_or(0)};
    if (parts.size() == 1) return thing;
    const auto x = Convert::TryToFloat(parts[1]), y = Convert::TryToFloat(parts[2]), z = Convert::TryToFloat(parts[3]);
    if (!x || !y || !z) return {};
    thing.farEnd = {.position = {*x, *y, *z}, .linkFlag = parts[4] == kTrue};
    return thing;
}

std::string ThingName::ToText() const {
    std::string text(kThingKinds.at(static_cast<size_t>(kind)).name);
    for (const int index : {kind, serial}) text += kIndexSeparator + Convert::ToText(index);
    if (!farEnd) return text;
    for (const float value : {farEnd->position.x, farEnd->position.y, farEnd->position.z})
        text += kPartSeparator + Convert::ToText(value);
    return text + kPartSeparator + std::string(farEnd->linkFlag ? kTrue : kFalse);
}
