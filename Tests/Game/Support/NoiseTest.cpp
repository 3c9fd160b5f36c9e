#include "Game/Support/FractalNoise.h"

#include <gtest/gtest.h>

TEST(GradientNoise, IsZeroOnTheLatticeSmoothBetweenAndRepeats) {
    const GradientNoise noise(7);
    const std::function<float(float)> cuts[] = {[&](float t) { return noise.Noise1(t); },
                                                [&](float t) { return noise.Noise2(t, 3 - t); },
                                                [&](float t) { return noise.Noise3(-t, t + 9, t); }};
    constexpr float kStep = 1.0f / 64;
    for (const auto& cut : cuts) {
        float largest = 0;
        for (float t = -20; t < 20; t += kStep) {
            ASSERT_TRUE(t != std::floor(t) || cut(t) == 0) << t;
            ASSERT_NEAR(cut(t + kStep), cut(t), 4 * kStep) << t;
            ASSERT_EQ(cut(t + 256), cut(t)) << t;
            largest = std::max(largest, std::abs(cut(t)));
        }
        EXPECT_GT(largest, 0.2f);
        EXPECT_LE(largest, 1);
    }
}

TEST(GradientNoise, FollowsItsSeed) {
    EXPECT_EQ(GradientNoise(1).Noise2(0.3f, 0.6f), GradientNoise(1).Noise2(0.3f, 0.6f));
    EXPECT_NE(GradientNoise(1).Noise2(0.3f, 0.6f), GradientNoise(2).Noise2(0.3f, 0.6f));
}

TEST(FractalNoise, WeighsItsOctavesInEachForm) {
    const GradientNoise noise(3);
    const FractalNoise fractal(1, 2, 2.5f, noise); // weights 1, 1/2 and half of 1/4
    const float x = 1.3f, y = 4.6f;
    const float first = noise.Noise2(x, y), second = noise.Noise2(2 * x, 2 * y), third = noise.Noise2(4 * x, 4 * y);

    EXPECT_NEAR(fractal.BrownianMotion(x, y), first + second / 2 + third / 8, 1e-5f);
    // So large an offset that the first octave's say in the second is at its limit.
    EXPECT_NEAR(fractal.HybridMultifractal(x, y, 2), (first + 2) + (second + 2) / 2 + third / 8, 1e-5f);
    EXPECT_NEAR(fractal.HybridMultifractal(x, y, 0), first + first * second / 2 + third / 8, 1e-5f);
    const auto ridge = [](float value) { return (1 - std::abs(value)) * (1 - std::abs(value)); };
    EXPECT_NEAR(fractal.RidgedMultifractal(x, y, 1, 0.5f), ridge(first) * (1 + 0.5f * ridge(second) / 2), 1e-5f);
}

TEST(FractalNoise, StaysFiniteWithTooFewOctavesAndWithVeryFineOnes) {
    EXPECT_TRUE(std::isfinite(FractalNoise(1, 2, 0.5f).HybridMultifractal(0.4f, 0.7f, 1)));
    EXPECT_NEAR(FractalNoise(0.58f, 6.28f, 8.319f).HybridMultifractal(5000.5f, 700.5f, 1), 1, 2);
}
