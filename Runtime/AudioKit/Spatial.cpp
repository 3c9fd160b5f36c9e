#include "Runtime/AudioKit/Spatial.h"

#include <cmath>

namespace Nuvak {

namespace {

float ClampBothWays(float value, float limit) { return std::isnan(value) ? 0 : std::clamp(value, -limit, limit); }

float GetRightGain(float pan) { return std::sqrt((1 + ClampBothWays(pan, 1)) / 2); }
float GetLeftGain(float pan) { return GetRightGain(-pan); }

} // namespace

float SoundCone::GetGain(const Vector3f& forward, const Vector3f& towardsEars) const {
    const float angle =
        2 * RadiansToDegrees(std::atan2(Cross(forward, towardsEars).Length(), Dot(forward, towardsEars)));
    if (!(angle > insideAngle)) return 1;
    const float share = angle < outsideAngle ? (angle - insideAngle) / (outsideAngle - insideAngle) : 1;
    return ClampSetting(Lerp(1.0f, outsideVolume, share), 0, 1);
}

SpeakerGains GetPanGains(float pan, int channels) {
    if (channels == 1) return {.leftToLeft = GetLeftGain(pan), .leftToRight = GetRightGain(pan)};
    pan = ClampBothWays(pan, 1);
    return {.leftToLeft = std::min(1 - pan, 1.0f), .rightToRight = std::min(1 + pan, 1.0f)};
}

SpeakerGains GetDirectionGains(const Ears& ears, const Vector3f& position, float spreadDegrees, int channels) {
    const float side = Dot(NormalizeSafe(position - ears.position), Cross(ears.up, ears.forward));
    const float halfSpread = DegreesToRadians(ClampSetting(spreadDegrees, 0, 360)) / 2;
    const float middle = side * std::cos(halfSpread);
    if (channels == 1) return GetPanGains(middle, 1);

    // Its channels stand at the edges of the spread.
    const float apart = std::sqrt(std::max(1 - side * side, 0.0f)) * std::sin(halfSpread);
    const SpeakerGains gains = {GetLeftGain(middle - apart), GetRightGain(middle - apart), GetLeftGain(middle + apart),
                                GetRightGain(middle + apart)};
    return gains * std::sqrt(0.5f);
}

float GetDopplerShift(const Ears& ears, const Vector3f& position, const Vector3f& velocity, float level) {
    const Vector3f towardsSound = NormalizeSafe(position - ears.position);
    const auto getSpeed = [&](const Vector3f& of) {
        return kSpeedOfSound + ClampBothWays(Dot(of, towardsSound) * level, kSpeedOfSound / 2);
    };
    return getSpeed(ears.velocity) / getSpeed(velocity);
}

} // namespace Nuvak
