#pragma once

#include "Runtime/Audio/AudioBehaviour.h"
#include "Runtime/AudioKit/Spatial.h"

namespace Nuvak {

/// The ears of the game; of several, the one that was enabled last. The filters beside it act on the whole mix.
class AudioListener : public AudioBehaviour {
    DECLARE_CLASS(AudioListener, AudioBehaviour)
public:
    static void InitializeClass();

    /// Of everything, from 0 to 1.
    static void SetVolume(float volume);

    Ears GetEars() const;

protected:
    void RegisterWithManagers() override;
    void UnregisterFromManagers() override;

private:
    void ApplyFilters();

    ListNode<AudioListener> m_Node{*this};
};

} // namespace Nuvak
