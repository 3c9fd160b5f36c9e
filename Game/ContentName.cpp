#include "Game/GameTexts.h"

#include <utility>

std::vector<ContentName> GameTexts::GetContentNames() {
    std::vector<ContentName> names;
    [&]<int... kLines>(std::integer_sequence<int, kLines...>) {
        for (const ContentName* name : {kNameInLine<kLines>...})
            if (name) names.push_back(*name);
    }
    (std::make_integer_sequence<int, kLastLine>());
    return names;
}
