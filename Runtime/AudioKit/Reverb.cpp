#include "Runtime/AudioKit/Reverb.h"

#include <FAPO.h>
#include <FAudioFX.h>

#include <utility>

namespace Nuvak {

namespace {

struct PropertyRange {
    float ReverbProperties::*property;
    float low, high;
};

constexpr PropertyRange kRanges[] = {
    {&ReverbProperties::room, -10000, 0},           {&ReverbProperties::roomHF, -10000, 0},
    {&ReverbProperties::roomRolloff, 0, 10},        {&ReverbProperties::decayTime, 0.1f, 20},
    {&ReverbProperties::decayHFRatio, 0.1f, 2},     {&ReverbProperties::reflections, -10000, 1000},
    {&ReverbProperties::reflectionsDelay, 0, 0.3f}, {&ReverbProperties::reverb, -10000, 2000},
    {&ReverbProperties::reverbDelay, 0, 0.1f},      {&ReverbProperties::diffusion, 0, 100},
    {&ReverbProperties::density, 0, 100},           {&ReverbProperties::hfReference, 20, 20000},
    {&ReverbProperties::roomLF, -10000, 0},         {&ReverbProperties::lfReference, 20, 10000},
};

constexpr FAudioFXReverbI3DL2Parameters kEnvironments[kUserReverbPreset - 1] = {
    FAUDIOFX_I3DL2_PRESET_GENERIC,
    FAUDIOFX_I3DL2_PRESET_PADDEDCELL,
    FAUDIOFX_I3DL2_PRESET_ROOM,
    FAUDIOFX_I3DL2_PRESET_BATHROOM,
    FAUDIOFX_I3DL2_PRESET_LIVINGROOM,
    FAUDIOFX_I3DL2_PRESET_STONEROOM,
    FAUDIOFX_I3DL2_PRESET_AUDITORIUM,
    FAUDIOFX_I3DL2_PRESET_CONCERTHALL,
    FAUDIOFX_I3DL2_PRESET_CAVE,
    FAUDIOFX_I3DL2_PRESET_ARENA,
    FAUDIOFX_I3DL2_PRESET_HANGAR,
    FAUDIOFX_I3DL2_PRESET_CARPETEDHALLWAY,
    FAUDIOFX_I3DL2_PRESET_HALLWAY,
    FAUDIOFX_I3DL2_PRESET_STONECORRIDOR,
    FAUDIOFX_I3DL2_PRESET_ALLEY,
    FAUDIOFX_I3DL2_PRESET_FOREST,
    FAUDIOFX_I3DL2_PRESET_CITY,
    FAUDIOFX_I3DL2_PRESET_MOUNTAINS,
    FAUDIOFX_I3DL2_PRESET_QUARRY,
    FAUDIOFX_I3DL2_PRESET_PLAIN,
    FAUDIOFX_I3DL2_PRESET_PARKINGLOT,
    FAUDIOFX_I3DL2_PRESET_SEWERPIPE,
    FAUDIOFX_I3DL2_PRESET_UNDERWATER,
    {100, -1000, 0, 0, 8.39f, 1.39f, -115, 0.002f, 985, 0.03f, 50, 100, 5000},      // drugged
    {100, -1000, -400, 0, 17.23f, 0.56f, -1713, 0.02f, -613, 0.03f, 60, 100, 5000}, // dizzy
    {100, -1000, -151, 0, 7.56f, 0.91f, -626, 0.02f, 774, 0.03f, 50, 100, 5000},    // psychotic
};

float LevelToGain(float level) { return level <= -10000 ? 0 : std::pow(10.0f, level / 2000); }

} // namespace

void ReverbProperties::Clamp() {
    for (const auto& [property, low, high] : kRanges) this->*property = ClampSetting(this->*property, low, high);
}

ReverbProperties Lerp(const ReverbProperties& a, const ReverbProperties& b, float t) {
    ReverbProperties between;
    for (const PropertyRange& range : kRanges) between.*range.property = Lerp(a.*range.property, b.*range.property, t);
    return between;
}

ReverbProperties GetReverbPreset(int preset) {
    if (preset < 1 || preset >= kUserReverbPreset) return {};
    const FAudioFXReverbI3DL2Parameters& from = kEnvironments[preset - 1];
    return {.room = static_cast<float>(from.Room),
            .roomHF = static_cast<float>(from.RoomHF),
            .roomRolloff = from.RoomRolloffFactor,
            .decayTime = from.DecayTime,
            .decayHFRatio = from.DecayHFRatio,
            .reflections = static_cast<float>(from.Reflections),
            .reflectionsDelay = from.ReflectionsDelay,
            .reverb = static_cast<float>(from.Reverb),
            .reverbDelay = from.ReverbDelay,
            .diffusion = from.Diffusion,
            .density = from.Density,
            .hfReference = from.HFReference};
}

ReverbEffect::ReverbEffect() {
    FAudioCreateReverb(&m_Reverb, 0);
    const FAudioWaveFormatEx format = {.wFormatTag = FAUDIO_FORMAT_IEEE_FLOAT,
                                       .nChannels = 2,
                                       .nSamplesPerSec = kOutputRate,
                                       .nAvgBytesPerSec = kOutputRate * 2 * sizeof(float),
                                       .nBlockAlign = 2 * sizeof(float),
                                       .wBitsPerSample = 32,
                                       .cbSize = 0};
    const FAPOLockForProcessBufferParameters buffer = {&format, kBlockFrames};
    m_Reverb->LockForProcess(m_Reverb, 1, &buffer, 1, &buffer);
    Set({}, 0);
}

ReverbEffect::~ReverbEffect() {
    m_Reverb->UnlockForProcess(m_Reverb);
    m_Reverb->Release(m_Reverb);
}

void ReverbEffect::Set(ReverbProperties properties, float dryLevel) {
    properties.Clamp();
    m_Properties = properties;
    m_HasNewProperties = true;
    m_DryGain = LevelToGain(ClampSetting(dryLevel, -10000, 0));
    m_LowGain = LevelToGain(properties.roomLF);
    m_LowFrequency = 1 - std::exp(-2 * kPi * properties.lfReference / kOutputRate);
}

void ReverbEffect::PassOnProperties() {
    const FAudioFXReverbI3DL2Parameters standard = {.WetDryMix = 100,
                                                    .Room = static_cast<int32_t>(m_Properties.room),
                                                    .RoomHF = static_cast<int32_t>(m_Properties.roomHF),
                                                    .RoomRolloffFactor = m_Properties.roomRolloff,
                                                    .DecayTime = m_Properties.decayTime,
                                                    .DecayHFRatio = m_Properties.decayHFRatio,
                                                    .Reflections = static_cast<int32_t>(m_Properties.reflections),
                                                    .ReflectionsDelay = m_Properties.reflectionsDelay,
                                                    .Reverb = static_cast<int32_t>(m_Properties.reverb),
                                                    .ReverbDelay = m_Properties.reverbDelay,
                                                    .Diffusion = m_Properties.diffusion,
                                                    .Density = m_Properties.density,
                                                    .HFReference = m_Properties.hfReference};
    FAudioFXReverbParameters native;
    ReverbConvertI3DL2ToNative(&standard, &native);
    m_Reverb->SetParameters(m_Reverb, &native, sizeof native);
}

void ReverbEffect::Process(std::span<float> mix) {
    if (std::exchange(m_HasNewProperties, false)) PassOnProperties();
    std::array<float, 2 * kBlockFrames> wet;
    const auto frames = static_cast<uint32_t>(mix.size() / 2);
    const FAPOProcessBufferParameters input = {mix.data(), FAPO_BUFFER_VALID, frames};
    FAPOProcessBufferParameters output = {wet.data(), FAPO_BUFFER_VALID, frames};
    m_Reverb->Process(m_Reverb, 1, &input, 1, &output, true);

    // FAudio knows no level for the low end, so a shelf follows it.
    for (size_t i = 0; i < mix.size(); ++i) {
        float& low = m_Lows[i % 2];
        low += (wet[i] - low) * m_LowFrequency + 1e-20f;
        mix[i] = mix[i] * m_DryGain + wet[i] + low * (m_LowGain - 1);
    }
}

void ReverbEffect::Clear() {
    m_Reverb->Reset(m_Reverb);
    m_Lows = {};
}

} // namespace Nuvak
