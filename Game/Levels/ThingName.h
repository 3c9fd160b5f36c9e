#pragma once

#include "NuvakEngine/ValueTypes.h"

#include <optional>
#include <string>

using namespace Nuvak;

/// What the name of a placed thing says of it: "Crate-0-17", or "Bridge-10-3#420#80#0#T" for one that is stretched.
struct ThingName {
    struct FarEnd {
        Vector3 position;
        bool linkFlag = false;
    };

    int kind = 0; ///< an index of kThingKinds
    int serial = 0;
    std::optional<FarEnd> farEnd = {};

    /// Nothing for a name of another form, and for a kind that the game doesn't have.
    static std::optional<ThingName> Parse(std::string_view name);
    std::string ToText() const;
};
