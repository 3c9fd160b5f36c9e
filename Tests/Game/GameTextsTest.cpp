#include "Game/GameTexts.h"
#include "NuvakEngine/Game.h"

#include <gmock/gmock.h>

#include <algorithm>

using namespace Nuvak;

TEST(ContentNames, ADeclaredNameIsListedForTheCheckWithItsPlace) {
    const std::vector<ContentName> names = GetContentNames();
    const auto found = std::ranges::find(names, GameTexts::kMainCameraTag.text, &ContentName::text);
    ASSERT_NE(found, names.end());
    EXPECT_EQ(found->kind, ContentName::kTag);
    EXPECT_THAT(found->file, testing::EndsWith("GameTexts.h"));
}
