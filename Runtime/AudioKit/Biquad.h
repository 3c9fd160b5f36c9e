#pragma once

#include "Runtime/Math/Scalar.h"

#include <cmath>

namespace Nuvak {

/// A filter of two poles for one channel, in state-variable form: its frequency can move while it runs.
class Biquad {
public:
    enum Kind { kLowPass, kHighPass, kBandPass };
    /// The quality at which low and high pass are flat up to their frequency, where they are 3 dB down.
    static constexpr float kFlat = 0.70710678f;

    /// `frequency` is a share of the sample rate.
    void Tune(float frequency, float quality) {
        m_Gain = std::tan(kPi * std::min(frequency, 0.499f));
        m_Damping = 1 / quality;
        m_Scale = 1 / (1 + m_Gain * (m_Gain + m_Damping));
    }

    float Process(float sample, Kind kind) {
        constexpr float kAboveDenormals = 1e-18f; // which are slow, and would come whenever the input falls silent
        const float high = (sample + kAboveDenormals - (m_Damping + m_Gain) * m_Band - m_Low) * m_Scale;
        const float band = m_Band + m_Gain * high, low = m_Low + m_Gain * band;
        m_Band = band + m_Gain * high + kAboveDenormals;
        m_Low = low + m_Gain * band;
        return kind == kLowPass ? low : kind == kHighPass ? high : band * m_Damping;
    }

private:
    float m_Gain = 0, m_Damping = 1, m_Scale = 1;
    float m_Band = 0, m_Low = 0;
};

} // namespace Nuvak
