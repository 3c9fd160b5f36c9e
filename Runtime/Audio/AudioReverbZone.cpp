#include "Runtime/Audio/AudioReverbZone.h"

#include "Runtime/Audio/AudioManager.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/Transform.h"

namespace Nuvak {

float AudioReverbZone::GetShareAt(const Vector3f& position) const {
    const Transform* const transform = GetComponent<Transform>();
    if (!transform) return 0;
    const float distance = Distance(position, transform->GetPosition());
    if (distance <= m_MinDistance) return 1;
    return ClampSetting((m_MaxDistance - distance) / (m_MaxDistance - m_MinDistance), 0, 1);
}

void AudioReverbZone::Awake(AwakeMode mode) {
    Super::Awake(mode);
    m_Properties = GetReverbProperties(m_ReverbPreset);
}

ReverbProperties AudioReverbZone::GetReverbProperties(int preset) const {
    return preset < kUserReverbPreset ? GetReverbPreset(preset) : m_Properties;
}

void AudioReverbZone::RegisterWithManagers() {
    if (AudioManager* manager = GetManager<AudioManager>()) manager->AddReverbZone(m_Node);
}

void AudioReverbZone::CheckConsistency() {
    Super::CheckConsistency();
    m_MinDistance = ClampSetting(m_MinDistance, 0, kInfinity);
    m_MaxDistance = ClampSetting(m_MaxDistance, m_MinDistance, kInfinity);
    m_Properties.Clamp();
    m_Properties.hfReference = std::max(m_Properties.hfReference, 1000.0f);
    m_Properties.lfReference = std::min(m_Properties.lfReference, 1000.0f);
}

template <class TransferFunction> void AudioReverbZone::Transfer(TransferFunction& transfer) {
    const auto transferWhole = [&](float& level, const char* name) {
        auto whole = static_cast<int32_t>(ClampSetting(level, -1e6f, 1e6f));
        transfer.Transfer(whole, name);
        level = static_cast<float>(whole);
    };
    Super::Transfer(transfer);
    transfer.Transfer(m_MinDistance, "m_MinDistance");
    transfer.Transfer(m_MaxDistance, "m_MaxDistance");
    TransferMode<ReverbPreset>(transfer, m_ReverbPreset, "m_ReverbPreset");
    transferWhole(m_Properties.room, "m_Room");
    transferWhole(m_Properties.roomHF, "m_RoomHF");
    transfer.Transfer(m_Properties.decayTime, "m_DecayTime");
    transfer.Transfer(m_Properties.decayHFRatio, "m_DecayHFRatio");
    transferWhole(m_Properties.reflections, "m_Reflections");
    transfer.Transfer(m_Properties.reflectionsDelay, "m_ReflectionsDelay");
    transferWhole(m_Properties.reverb, "m_Reverb");
    transfer.Transfer(m_Properties.reverbDelay, "m_ReverbDelay");
    transfer.Transfer(m_Properties.hfReference, "m_HFReference");
    transfer.Transfer(m_Properties.roomRolloff, "m_RoomRolloffFactor");
    transfer.Transfer(m_Properties.diffusion, "m_Diffusion");
    transfer.Transfer(m_Properties.density, "m_Density");
    transfer.Transfer(m_Properties.lfReference, "m_LFReference");
    transferWhole(m_Properties.roomLF, "m_RoomLF");
}

IMPLEMENT_CLASS(AudioReverbZone)

} // namespace Nuvak
