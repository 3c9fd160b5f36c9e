// A value that changes with time: keys sorted by time, joined by cubic Hermite segments.
//
// Curves are mostly asked for times close to the last one, so a curve keeps the polynomial of the segment it evaluated
// last, and looks at that segment's neighbours before it searches. Evaluating therefore writes: one thread at a time.
#pragma once

#include "Runtime/Math/Quaternionf.h"
#include "Runtime/Math/WrapMode.h"

#include <span>
#include <string_view>
#include <vector>

namespace Nuvak {

/// Slopes are in units per second. One of plus infinity makes its segment a step, which holds the earlier key's value.
template <class T> struct KeyframeOf {
    static constexpr std::string_view kTypeName = "Keyframe";
    static constexpr T kFlat = T{} * 0;

    float time = 0;
    T value{};
    T inSlope = kFlat;
    T outSlope = kFlat;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(time, "time");
        transfer.Transfer(value, "value");
        transfer.Transfer(inSlope, "inSlope");
        transfer.Transfer(outSlope, "outSlope");
    }
};

/// How a curve goes on before its first key or after its last.
enum class CurveInfinity : int { PingPong, Repeat, Clamp };

/// Of floats, vectors or rotations. Indices of keys must be valid.
template <class T> class AnimationCurveOf {
public:
    static constexpr std::string_view kTypeName = "AnimationCurve";
    using Key = KeyframeOf<T>;

    AnimationCurveOf() = default;
    explicit AnimationCurveOf(std::vector<Key> keys) { SetKeys(std::move(keys)); }

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.SetVersion(2);
        transfer.Transfer(m_Curve, "m_Curve");
        transfer.Transfer(m_PreInfinity, "m_PreInfinity");
        transfer.Transfer(m_PostInfinity, "m_PostInfinity");
        if constexpr (TransferFunction::kIsReading) PutKeysInOrder();
    }

    /// Follows the wrap modes outside the keys. Zero without keys.
    T Evaluate(float time) const { return m_Cache.Holds(time) ? m_Cache.At(time) : EvaluateElsewhere(time); }
    /// Holds the end values outside the keys, of which there must be one. A rotation isn't normalised.
    T EvaluateClamp(float time) const {
        return m_ClampCache.Holds(time) ? m_ClampCache.At(time) : EvaluateClampElsewhere(time);
    }
    /// From the first key to the last; from plus to minus infinity without keys.
    TimeRange GetRange() const;

    int GetKeyCount() const { return static_cast<int>(m_Curve.size()); }
    const Key& GetKey(int index) const { return m_Curve[index]; }
    std::span<const Key> GetKeys() const { return m_Curve; }
    /// Sorts them, and drops those whose time is no finite number.
    void SetKeys(std::vector<Key> keys);

    /// The new key's index, or -1 when its time is taken.
    int AddKeyframe(const Key& key);
    /// Likewise, and smooths the curve around the key.
    int AddKey(float time, const T& value);
    void RemoveKey(int index);
    /// Replaces a key and gives its new index. One that would land on another key keeps its old time.
    int MoveKey(int index, Key key);
    /// Gives a key one slope for both sides: with weight 1 that from the key before, with -1 that to the key after.
    void SmoothTangents(int index, float weight);

    CurveInfinity GetPreInfinity() const { return m_PreInfinity; }
    CurveInfinity GetPostInfinity() const { return m_PostInfinity; }
    void SetInfinity(CurveInfinity pre, CurveInfinity post);

    // The same in the terms of scripts. What is neither a loop nor ping-pong clamps.
    WrapMode GetPreWrapMode() const;
    WrapMode GetPostWrapMode() const;
    void SetPreWrapMode(WrapMode mode);
    void SetPostWrapMode(WrapMode mode);

private:
    /// The polynomial that holds from `start` up to `end`.
    struct Segment {
        int index = 0; ///< of the key at its start
        float start = kInfinity, end = 0;
        T a{}, b{}, c{}, d{};

        bool Holds(float time) const { return time >= start && time < end; }
        T At(float time) const {
            const float u = time - start;
            return d + (c + (b + a * u) * u) * u;
        }
        void SetConstant(float from, float to, const T& value);
    };

    T EvaluateElsewhere(float time) const;
    T EvaluateClampElsewhere(float time) const;
    T HoldEnd(Segment& cache, float time) const;
    int FindKeyBefore(float time, int hint) const;
    void FindSegment(Segment& cache, float time) const;

    void PutKeysInOrder();
    void InvalidateCache() { m_Cache = m_ClampCache = {}; }

    // Two, so that a clip's sampling and other users of a curve don't undo each other's work.
    mutable Segment m_ClampCache, m_Cache;
    std::vector<Key> m_Curve;
    CurveInfinity m_PreInfinity = CurveInfinity::Clamp;
    CurveInfinity m_PostInfinity = CurveInfinity::Clamp;
};

using Keyframe = KeyframeOf<float>;
using AnimationCurve = AnimationCurveOf<float>;

} // namespace Nuvak
