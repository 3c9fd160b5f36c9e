#include "Runtime/BaseClasses/ClassRegistry.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

using namespace Nuvak;

// Content and scripts can only use what the player registers, so a new class also needs its line in Classes.cpp.
TEST(Classes, AllThatTheEngineHasAreInThePlayer) {
    // They store nothing of their own, and other tests borrow their names.
    constexpr auto kStandIns = std::to_array<std::string_view>({"Pipeline", "CGProgram"});
    for (const ClassTableEntry& entry : kClassTable) {
        const bool isStandIn = std::ranges::find(kStandIns, entry.name) != kStandIns.end();
        EXPECT_TRUE(isStandIn || FindRegisteredClass(entry.id)) << entry.name << " can't be made";
    }
}
