// A name by which scripts find something in the content. `data build` fails when the content lacks one, so a renamed
// object shows there and not in the middle of the game. Game/GameTexts.h declares them, in the namespace GameTexts:
//
//     CONTENT_NAME(kTag, kMainCameraTag, "MainCamera");
//     inline constexpr int kLastLine = __LINE__; // behind the last of them
#pragma once

#include <string_view>
#include <utility>
#include <vector>

namespace Nuvak {

struct ContentName {
    enum Kind {
        kObject,   ///< of a level, or of a prefab that one uses
        kTag,      ///< that such an object has, or that the project lists
        kScene,    ///< a level of the project, without its folder
        kResource, ///< a path of the ResourceManager
    };

    Kind kind;
    std::string_view text;
    // Where it is declared. A std::source_location in an inline constant doesn't link with GCC 12's address sanitiser.
    const char* file;
    int line;

    constexpr ContentName(Kind nameKind, std::string_view name, const char* inFile = __builtin_FILE(),
                          int inLine = __builtin_LINE())
        : kind(nameKind), text(name), file(inFile), line(inLine) {}
    constexpr operator std::string_view() const { return text; }
};

} // namespace Nuvak

/// Declares a name, and enters it under its line for ListContentNames.
#define CONTENT_NAME(kind, constant, text)                                                                             \
    inline constexpr Nuvak::ContentName constant(Nuvak::ContentName::kind, text);                                      \
    template <> inline constexpr const Nuvak::ContentName* kNameInLine<__LINE__> = &constant

namespace GameTexts {

template <int kLine> inline constexpr const Nuvak::ContentName* kNameInLine = nullptr;

/// All that the file declares.
template <int kLastLine> std::vector<Nuvak::ContentName> ListContentNames() {
    std::vector<Nuvak::ContentName> names;
    [&]<int... kLines>(std::integer_sequence<int, kLines...>) {
        for (const Nuvak::ContentName* name : {kNameInLine<kLines>...})
            if (name) names.push_back(*name);
    }
    (std::make_integer_sequence<int, kLastLine>());
    return names;
}

} // namespace GameTexts
