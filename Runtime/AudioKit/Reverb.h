// The sound of a room, by FAudio's reverb.
#pragma once

#include "Runtime/AudioKit/Effects.h"

struct FAPO;

namespace Nuvak {

/// Levels are in hundredths of a decibel, times in seconds. The values here are those of no room at all.
struct ReverbProperties {
    float room = -10000, roomHF = -10000;
    float roomRolloff = 0;
    float decayTime = 1, decayHFRatio = 1;
    float reflections = -2602, reflectionsDelay = 0.007f;
    float reverb = 200, reverbDelay = 0.011f;
    float diffusion = 0, density = 0; ///< per cent
    float hfReference = 5000;
    float roomLF = 0, lfReference = 250;

    void Clamp();
    bool operator==(const ReverbProperties&) const = default;
};

ReverbProperties Lerp(const ReverbProperties& a, const ReverbProperties& b, float t);

enum class ReverbPreset : int32_t {
    None,
    Generic,
    PaddedCell,
    Room,
    Bathroom,
    LivingRoom,
    StoneRoom,
    Auditorium,
    ConcertHall,
    Cave,
    Arena,
    Hangar,
    CarpetedHallway,
    Hallway,
    StoneCorridor,
    Alley,
    Forest,
    City,
    Mountains,
    Quarry,
    Plain,
    ParkingLot,
    SewerPipe,
    Underwater,
    Drugged,
    Dizzy,
    Psychotic,
    User, ///< the properties that stand beside it
};
inline constexpr int kUserReverbPreset = static_cast<int>(ReverbPreset::User);
ReverbProperties GetReverbPreset(int preset);

class ReverbEffect : public Effect {
public:
    ReverbEffect();
    ~ReverbEffect() override;

    /// `dryLevel` is that of the sound itself, beside its reverb.
    void Set(ReverbProperties properties, float dryLevel);
    void Process(std::span<float> mix) override;
    void Clear() override;

private:
    /// Once before it works on: FAudio takes every third change that it hears of meanwhile for none.
    void PassOnProperties();

    FAPO* m_Reverb = nullptr;
    ReverbProperties m_Properties;
    bool m_HasNewProperties = false;
    float m_DryGain = 1, m_LowGain = 1, m_LowFrequency = 0;
    std::array<float, 2> m_Lows = {};
};

} // namespace Nuvak
