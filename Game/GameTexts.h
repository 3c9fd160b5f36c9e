// The names by which scripts find things in the content, each called after its role. `data build` fails when the
// content lacks one, so a renamed object shows there and not in the middle of a ride.
#pragma once

#include <source_location>
#include <string_view>

struct ContentName {
    enum Kind {
        kObject,   ///< of a level, or of a prefab that one uses
        kTag,      ///< that such an object has, or that the project lists
        kScene,    ///< a level of the project, without its folder
        kResource, ///< a path of the ResourceManager
    };

    Kind kind;
    std::string_view text;
    std::source_location place;

    constexpr ContentName(Kind nameKind, std::string_view name,
                          std::source_location where = std::source_location::current())
        : kind(nameKind), text(name), place(where) {}
    constexpr operator std::string_view() const { return text; }
};

namespace GameTexts {

/// Camera::GetMain finds the camera by it.
inline constexpr ContentName kMainCameraTag(ContentName::kTag, "MainCamera");

/// All of the above.
inline constexpr ContentName kContentNames[] = {kMainCameraTag};

} // namespace GameTexts
