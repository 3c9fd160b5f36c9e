#include "Runtime/Math/AnimationCurve.h"

#include <algorithm>
#include <cassert>

namespace Nuvak {

namespace {

constexpr float kShortestSegment = 0.0001f;
/// Keys nearer to each other than this are at one time.
constexpr float kSameTime = 0.00001f;
/// How many segments are tried, from the last one on, before all are searched.
constexpr int kProbeCount = 3;

WrapMode ToWrapMode(CurveInfinity infinity) {
    return infinity == CurveInfinity::Repeat     ? WrapMode::Loop
           : infinity == CurveInfinity::PingPong ? WrapMode::PingPong
                                                 : WrapMode::ClampForever;
}

CurveInfinity ToInfinity(WrapMode mode) {
    return mode == WrapMode::Loop       ? CurveInfinity::Repeat
           : mode == WrapMode::PingPong ? CurveInfinity::PingPong
                                        : CurveInfinity::Clamp;
}

// Takes the change out of a segment whose slopes ask for a step. A vector steps axis by axis, a rotation as a whole.
void FlattenSteps(float outSlope, float inSlope, float& a, float& b, float& c) {
    if (outSlope == kInfinity || inSlope == kInfinity) a = b = c = 0;
}

void FlattenSteps(const Vector3f& outSlope, const Vector3f& inSlope, Vector3f& a, Vector3f& b, Vector3f& c) {
    for (int axis = 0; axis < 3; ++axis) FlattenSteps(outSlope[axis], inSlope[axis], a[axis], b[axis], c[axis]);
}

void FlattenSteps(const Quaternionf& outSlope, const Quaternionf& inSlope, Quaternionf& a, Quaternionf& b,
                  Quaternionf& c) {
    const auto isStep = [](const Quaternionf& slope) {
        return slope.x == kInfinity || slope.y == kInfinity || slope.z == kInfinity || slope.w == kInfinity;
    };
    if (isStep(outSlope) || isStep(inSlope)) a = b = c = {0, 0, 0, 0};
}

template <class T> T GetSlopeBetween(const KeyframeOf<T>& from, const KeyframeOf<T>& to) {
    const float duration = to.time - from.time;
    return (to.value - from.value) * (duration > kSameTime ? 1 / duration : 0);
}

} // namespace

template <class T> void AnimationCurveOf<T>::Segment::SetConstant(float from, float to, const T& value) {
    start = from;
    end = to;
    a = b = c = T{} * 0;
    d = value;
}

/// The last key that isn't later than a time inside the range.
template <class T> int AnimationCurveOf<T>::FindKeyBefore(float time, int hint) const {
    if (m_Curve[hint].time < time) {
        for (int index = hint; index < std::min(hint + kProbeCount, GetKeyCount() - 1); ++index)
            if (time < m_Curve[index + 1].time) return index;
    } else {
        for (int index = hint; index > std::max(hint - kProbeCount, -1); --index)
            if (time >= m_Curve[index].time) return index;
    }
    const auto later = std::ranges::upper_bound(m_Curve, time, {}, &Key::time);
    return std::max(static_cast<int>(later - m_Curve.begin()) - 1, 0);
}

template <class T> void AnimationCurveOf<T>::FindSegment(Segment& cache, float time) const {
    cache.index = FindKeyBefore(time, cache.index);
    const Key& from = m_Curve[cache.index];
    const Key& to = m_Curve[std::min(cache.index + 1, GetKeyCount() - 1)];

    const float duration = std::max(to.time - from.time, kShortestSegment);
    const float inverseSquare = 1 / (duration * duration);
    const T change = to.value - from.value;
    const T leaving = from.outSlope * duration, arriving = to.inSlope * duration;

    cache.start = from.time;
    cache.end = to.time;
    cache.a = (leaving + arriving - change - change) * (inverseSquare / duration);
    cache.b = (change + change + change - leaving - leaving - arriving) * inverseSquare;
    cache.c = from.outSlope;
    cache.d = from.value;
    FlattenSteps(from.outSlope, to.inSlope, cache.a, cache.b, cache.c);
}

/// The value of the nearer end, for a time outside the range.
template <class T> T AnimationCurveOf<T>::HoldEnd(Segment& cache, float time) const {
    const Key &first = m_Curve.front(), &last = m_Curve.back();
    if (time < first.time)
        cache.SetConstant(time - 1000, first.time, first.value); // from minus infinity it would give no number
    else
        cache.SetConstant(last.time, kInfinity, last.value);
    return cache.d;
}

template <class T> T AnimationCurveOf<T>::EvaluateElsewhere(float time) const {
    if (m_Curve.size() < 2) return m_Curve.empty() ? T{} : m_Curve.front().value;

    const TimeRange range = GetRange();
    if (time < range.start || time >= range.end) {
        const CurveInfinity infinity = time < range.start ? m_PreInfinity : m_PostInfinity;
        if (infinity == CurveInfinity::Clamp) return HoldEnd(m_Cache, time);
        time = WrapTime(time, range, infinity == CurveInfinity::Repeat ? WrapMode::Loop : WrapMode::PingPong);
    }
    if (!m_Cache.Holds(time)) FindSegment(m_Cache, time);
    return m_Cache.At(time);
}

template <class T> T AnimationCurveOf<T>::EvaluateClampElsewhere(float time) const {
    assert(!m_Curve.empty());
    if (time < m_Curve.front().time || time >= m_Curve.back().time) return HoldEnd(m_ClampCache, time);
    FindSegment(m_ClampCache, time);
    return m_ClampCache.At(time);
}

template <class T> TimeRange AnimationCurveOf<T>::GetRange() const {
    if (m_Curve.empty()) return {kInfinity, -kInfinity};
    return {m_Curve.front().time, m_Curve.back().time};
}

template <class T> void AnimationCurveOf<T>::SetKeys(std::vector<Key> keys) {
    m_Curve = std::move(keys);
    PutKeysInOrder();
}

template <class T> void AnimationCurveOf<T>::PutKeysInOrder() {
    std::erase_if(m_Curve, [](const Key& key) { return !std::isfinite(key.time); });
    if (!std::ranges::is_sorted(m_Curve, {}, &Key::time)) std::ranges::stable_sort(m_Curve, {}, &Key::time);
    InvalidateCache();
}

template <class T> int AnimationCurveOf<T>::AddKeyframe(const Key& key) {
    const auto place = std::ranges::lower_bound(m_Curve, key.time, {}, &Key::time);
    if (!std::isfinite(key.time) || (place != m_Curve.end() && place->time == key.time)) return -1;
    const int index = static_cast<int>(place - m_Curve.begin());
    m_Curve.insert(place, key);
    InvalidateCache();
    return index;
}

template <class T> int AnimationCurveOf<T>::AddKey(float time, const T& value) {
    const int index = AddKeyframe({.time = time, .value = value});
    if (index < 0) return index;
    for (int i = std::max(index - 1, 0); i <= std::min(index + 1, GetKeyCount() - 1); ++i) SmoothTangents(i, 0);
    return index;
}

template <class T> void AnimationCurveOf<T>::RemoveKey(int index) {
    m_Curve.erase(m_Curve.begin() + index);
    InvalidateCache();
}

template <class T> int AnimationCurveOf<T>::MoveKey(int index, Key key) {
    const float oldTime = m_Curve[index].time;
    RemoveKey(index);
    const auto isInTheWay = [&](const Key& other) { return std::abs(other.time - key.time) < kSameTime; };
    if (!std::isfinite(key.time) || std::ranges::any_of(m_Curve, isInTheWay)) key.time = oldTime;
    return AddKeyframe(key);
}

template <class T> void AnimationCurveOf<T>::SmoothTangents(int index, float weight) {
    if (m_Curve.size() < 2) return;
    Key& key = m_Curve[index];
    if (index == 0)
        key.inSlope = GetSlopeBetween(key, m_Curve[1]);
    else if (index == GetKeyCount() - 1)
        key.inSlope = GetSlopeBetween(m_Curve[index - 1], key);
    else
        key.inSlope = GetSlopeBetween(m_Curve[index - 1], key) * ((weight + 1) * 0.5f) +
                      GetSlopeBetween(key, m_Curve[index + 1]) * ((1 - weight) * 0.5f);
    key.outSlope = key.inSlope;
    InvalidateCache();
}

template <class T> void AnimationCurveOf<T>::SetInfinity(CurveInfinity pre, CurveInfinity post) {
    m_PreInfinity = pre;
    m_PostInfinity = post;
    InvalidateCache();
}

template <class T> WrapMode AnimationCurveOf<T>::GetPreWrapMode() const { return ToWrapMode(m_PreInfinity); }
template <class T> WrapMode AnimationCurveOf<T>::GetPostWrapMode() const { return ToWrapMode(m_PostInfinity); }

template <class T> void AnimationCurveOf<T>::SetPreWrapMode(WrapMode mode) {
    SetInfinity(ToInfinity(mode), m_PostInfinity);
}

template <class T> void AnimationCurveOf<T>::SetPostWrapMode(WrapMode mode) {
    SetInfinity(m_PreInfinity, ToInfinity(mode));
}

template class AnimationCurveOf<float>;
template class AnimationCurveOf<Vector3f>;
template class AnimationCurveOf<Quaternionf>;

} // namespace Nuvak
