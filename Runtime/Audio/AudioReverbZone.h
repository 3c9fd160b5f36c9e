#pragma once

#include "Runtime/AudioKit/Reverb.h"
#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Math/Vector3f.h"

namespace Nuvak {

/// A ball in which the listener hears all 3D sounds with the reverb of a room. Where zones overlap, their rooms blend.
class AudioReverbZone : public Behaviour {
    DECLARE_CLASS(AudioReverbZone, Behaviour)
public:
    /// 1 within the minimum distance, falling to 0 at the maximum.
    float GetShareAt(const Vector3f& position) const;
    const ReverbProperties& GetReverbProperties() const { return m_Properties; }
    /// What the zone would have with another preset.
    ReverbProperties GetReverbProperties(int preset) const;

    void Awake(AwakeMode mode) override;
    void CheckConsistency() override;

protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override { m_Node.RemoveFromList(); }

private:
    float m_MinDistance = 10, m_MaxDistance = 15;
    int32_t m_ReverbPreset = 1;
    ReverbProperties m_Properties = GetReverbPreset(m_ReverbPreset); // a standard preset replaces them
    ListNode<AudioReverbZone> m_Node{*this};
};

} // namespace Nuvak
