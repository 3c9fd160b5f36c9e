#include "Runtime/Animation/CompressedAnimationCurve.h"

#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <utility>

namespace Nuvak {

namespace {

using Key = KeyframeOf<Quaternionf>;

constexpr float kTicksPerSecond = 100;
constexpr float kLastTick = 4e9f;
constexpr int kSlopeBits = 6;

std::vector<uint32_t> GetTicksBetween(std::span<const Key> keys) {
    std::vector<uint32_t> ticks;
    uint32_t previous = 0;
    for (const Key& key : keys) {
        const float time = key.time - std::min(keys.front().time, 0.0f);
        const auto tick = static_cast<uint32_t>(std::min(time * kTicksPerSecond, kLastTick));
        ticks.push_back(tick - std::exchange(previous, tick));
    }
    return ticks;
}

std::vector<float> GetSlopes(std::span<const Key> keys) {
    std::vector<float> slopes;
    const auto append = [&](const Quaternionf& q) { slopes.insert(slopes.end(), {q.x, q.y, q.z, q.w}); };
    for (const Key& key : keys) append(key.inSlope);
    if (std::ranges::any_of(keys, [](const Key& key) { return key.inSlope != key.outSlope; }))
        for (const Key& key : keys) append(key.outSlope);
    return slopes;
}

} // namespace

CompressedAnimationCurve CompressRotationCurve(const QuaternionCurve& rotation) {
    const std::span<const Key> keys = rotation.curve.GetKeys();
    std::vector<Quaternionf> values;
    for (const Key& key : keys) values.push_back(key.value);

    CompressedAnimationCurve packed;
    packed.m_Path = rotation.path;
    packed.m_Times.PackInts(GetTicksBetween(keys));
    packed.m_Values.PackQuats(values);
    packed.m_Slopes.PackFloats(GetSlopes(keys), kSlopeBits);
    packed.m_PreInfinity = rotation.curve.GetPreInfinity();
    packed.m_PostInfinity = rotation.curve.GetPostInfinity();
    return packed;
}

QuaternionCurve DecompressRotationCurve(const CompressedAnimationCurve& packed) {
    QuaternionCurve rotation = {packed.m_Path, {}};
    const std::vector<Quaternionf> values = packed.m_Values.UnpackQuats();
    const size_t count = values.size();
    const std::vector<uint32_t> ticks = packed.m_Times.UnpackInts(count);
    const std::vector<float> slopes = packed.m_Slopes.UnpackFloats(8 * count);
    const bool hasOutSlopes = slopes.size() == 8 * count;
    if (count != packed.m_Values.m_NumItems || ticks.size() != count || !(hasOutSlopes || slopes.size() == 4 * count)) {
        ReportMessage("The compressed rotation curve of '" + packed.m_Path + "' is damaged.");
        return rotation;
    }

    const auto getSlope = [&](size_t i) {
        return Quaternionf{slopes[4 * i], slopes[4 * i + 1], slopes[4 * i + 2], slopes[4 * i + 3]};
    };
    std::vector<Key> keys;
    double tick = 0;
    for (size_t i = 0; i < count; ++i) {
        tick += ticks[i];
        keys.push_back({static_cast<float>(tick / kTicksPerSecond), values[i], getSlope(i),
                        getSlope(hasOutSlopes ? count + i : i)});
    }
    rotation.curve.SetKeys(std::move(keys));
    rotation.curve.SetInfinity(packed.m_PreInfinity, packed.m_PostInfinity);
    return rotation;
}

} // namespace Nuvak
