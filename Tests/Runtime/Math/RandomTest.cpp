#include "Runtime/Math/Random.h"

#include <gtest/gtest.h>

#include <limits>

using namespace Nuvak;

TEST(RandomGenerator, GivesTheSameNumbersForTheSameSeed) {
    RandomGenerator random(5);
    for (const uint32_t expected : {2262068647u, 3082244601u, 2404208486u, 2870473994u})
        EXPECT_EQ(random.Get(), expected);
}

TEST(RandomGenerator, StaysInItsRanges) {
    constexpr int kLowest = std::numeric_limits<int>::min(), kHighest = std::numeric_limits<int>::max();
    RandomGenerator random(1);
    bool reachedStart = false, reachedEnd = false;
    for (int i = 0; i < 1000; ++i) {
        const int forwards = random.RangeInt(3, 6);
        EXPECT_TRUE(forwards >= 3 && forwards < 6);
        reachedStart |= forwards == 3;
        reachedEnd |= forwards == 5;
        const int backwards = random.RangeInt(6, 3);
        EXPECT_TRUE(backwards > 3 && backwards <= 6);
        EXPECT_LT(random.RangeInt(kLowest, kHighest), kHighest);

        const float value = random.Range(-1, 4);
        EXPECT_TRUE(value >= -1 && value <= 4);
        EXPECT_NEAR(random.OnUnitSphere().Length(), 1, 1e-5f);
        EXPECT_LE(random.InsideUnitSphere().Length(), 1.00001f);
        const Vector3f weights = random.BarycentricWeights();
        EXPECT_TRUE(weights.x >= 0 && weights.y >= 0 && weights.z >= -1e-6f);
    }
    EXPECT_TRUE(reachedStart && reachedEnd);
    EXPECT_EQ(random.RangeInt(7, 7), 7);
}
