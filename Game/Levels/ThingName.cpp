#include "Game/Levels/ThingName.h"

#include "Game/Levels/ThingKinds.h"
#include "NuvakEngine/Convert.h"
#include "Runtime/Utilities/Text.h"

#include <charconv>

namespace {

constexpr char kIndexSeparator = '-', kPartSeparator = '#';
constexpr std::string_view kTrue = "T", kFalse = "F";

std::optional<int> ParseNumber(const std::string& text) {
    int number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    return error == std::errc() && end == text.data() + text.size() ? std::optional(number) : std::nullopt;
}

} // namespace

std::optional<ThingName> ThingName::Parse(std::string_view name) {
    const std::vector<std::string> parts = SplitString(name, kPartSeparator);
    if (parts.size() != 1 && parts.size() != 5) return {};
    if (parts[0].find(std::string(2, kIndexSeparator)) != std::string::npos) return {}; // a number below zero
    const std::vector<std::string> indices = SplitString(parts[0], kIndexSeparator);
    const std::optional<int> kind = indices.size() < 2 ? std::nullopt : ParseNumber(indices[1]);
    if (!kind || *kind >= std::ssize(kThingKinds)) return {};

    ThingName thing = {.kind = *kind, .serial = indices.size() < 3 ? 0 : ParseNumber(indices[2]).value_or(0)};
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
