#include "Runtime/Math/AnimationCurve.h"

#include <gtest/gtest.h>

#include <random>

using namespace Nuvak;

namespace {

/// The segment's textbook form, found without cache or hint.
float EvaluateSlowly(std::span<const Keyframe> keys, float time) {
    if (time <= keys.front().time) return keys.front().value;
    for (size_t i = 1; i < keys.size(); ++i) {
        const Keyframe &from = keys[i - 1], &to = keys[i];
        if (time >= to.time) continue;
        const float length = to.time - from.time, s = (time - from.time) / length;
        return (s * s * s - 2 * s * s + s) * length * from.outSlope + (2 * s * s * s - 3 * s * s + 1) * from.value +
               (s * s * s - s * s) * length * to.inSlope + (3 * s * s - 2 * s * s * s) * to.value;
    }
    return keys.back().value;
}

TEST(AnimationCurve, GivesTheSameValuesInWhateverOrderItIsAsked) {
    std::mt19937 random(1);
    std::uniform_real_distribution<float> any(-2, 2);
    std::vector<Keyframe> keys;
    for (int i = 0; i < 12; ++i) keys.push_back({1 + 0.25f * float(i), any(random), any(random), any(random)});

    for (const WrapMode mode : {WrapMode::ClampForever, WrapMode::Loop, WrapMode::PingPong}) {
        AnimationCurve curve(keys);
        curve.SetPreWrapMode(mode);
        curve.SetPostWrapMode(mode);
        EXPECT_EQ(curve.GetPreWrapMode(), mode);
        float time = 0;
        for (int i = 0; i < 2000; ++i) {
            time = i % 20 == 0 ? 5 * any(random) : time + 0.2f * any(random);
            ASSERT_NEAR(curve.Evaluate(time), EvaluateSlowly(keys, WrapTime(time, curve.GetRange(), mode)), 1e-4f);
            ASSERT_NEAR(curve.EvaluateClamp(time), EvaluateSlowly(keys, time), 1e-4f);
        }
    }
}

TEST(AnimationCurve, StepsWhereASlopeIsInfinite) {
    EXPECT_EQ(AnimationCurve({{0, 2, 0, kInfinity}, {1, 5}}).Evaluate(0.99f), 2);

    const AnimationCurveOf<Vector3f> position({{0, {}, {}, {0, kInfinity, 0}}, {1, Vector3f::kOne}});
    EXPECT_EQ(position.EvaluateClamp(0.5f), (Vector3f{0.5f, 0, 0.5f}));

    const AnimationCurveOf<Quaternionf> rotation({{0, {}, {}, {0, kInfinity, 0, 0}}, {1, {1, 0, 0, 0}}});
    EXPECT_EQ(rotation.EvaluateClamp(0.5f), Quaternionf::kIdentity);
}

TEST(AnimationCurve, EditsKeepKeysSortedAndLoseNone) {
    AnimationCurve curve;
    EXPECT_EQ(curve.Evaluate(1), 0);
    EXPECT_EQ(curve.AddKey(2, 4), 0);
    EXPECT_EQ(curve.Evaluate(1), 4);
    EXPECT_EQ(curve.AddKey(0, 0), 0);
    EXPECT_FLOAT_EQ(curve.Evaluate(0.5f), 1);
    EXPECT_EQ(curve.AddKey(2, 9), -1);
    EXPECT_EQ(curve.AddKey(1, 3), 1);
    EXPECT_FLOAT_EQ(curve.GetKey(1).outSlope, 2);

    EXPECT_EQ(curve.MoveKey(1, {2, 7}), 1);
    EXPECT_EQ(curve.Evaluate(1), 7);
    EXPECT_EQ(curve.MoveKey(1, {3, 7}), 2);

    curve.SetKeys({{5, 1}, {std::nanf(""), 2}, {4, 3}});
    EXPECT_EQ(curve.GetRange(), (TimeRange{4, 5}));
}

} // namespace
