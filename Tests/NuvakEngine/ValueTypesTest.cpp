#include "NuvakEngine/ValueTypes.h"

#include <gtest/gtest.h>

using namespace Nuvak;

TEST(ValueTypes, KeepToTheRulesOfScripts) {
    EXPECT_EQ(ToColor32({0.999f, 2, -1, 0.5f}), (Color32{254, 255, 0, 127}));
    EXPECT_NEAR(Angle({3, 0, 0}, {-2, 2, 0}), 135, 1e-3);
    EXPECT_EQ(Angle(Vector3::kZero, Vector3::kUp), 0);
}
