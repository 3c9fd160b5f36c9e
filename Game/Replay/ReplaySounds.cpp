#include "Game/Replay/ReplaySounds.h"

#include "Game/GameState.h"
#include "Runtime/Scripting/ImplementScript.h"

ReplaySoundEvent ReplayAudioSource::Sample() {
    const AudioSource& source = *m_Subject;
    if (!source.GetIsPlaying()) return {};
    return {.Playing = true,
            .Loops = source.GetLoop(),
            .Clip = source.GetClip().Get(),
            .AudioTime = source.GetTime(),
            .Pitch = source.GetPitch()};
}

void ReplayAudioSource::Rewind() {
    ReplaySoundSampler::Rewind();
    m_Subject->Stop();
}

void ReplayAudioSource::Show(const ReplaySoundEvent& sound) {
    AudioSource& source = *m_Subject;
    if (!sound.Playing) {
        if (source.GetIsPlaying()) source.Stop();
        return;
    }
    source.SetClip(sound.Clip);
    source.SetLoop(sound.Loops);
    source.SetPitch(sound.Pitch);
    if (source.GetIsPlaying()) return;
    source.Play();
    source.SetTime(sound.AudioTime);
}

void ReplayAudioController::Show(const ReplayAudioEvent& sound) {
    AudioSource& source = *m_Subject;
    source.SetPitch(sound.Pitch);
    if (sound.Playing != source.GetIsPlaying()) sound.Playing ? source.Play() : source.Stop();
}

void ReplayOneShotSound::Play(AudioSource& source, AudioClip* clip, float volume) {
    source.PlayOneShot(clip, volume);
    if (!clip || !ReplayManager::IsTakingRecords()) return;
    Ref<ReplayOneShotSound> recorder = GetComponent<ReplayOneShotSound>(source);
    if (!recorder) recorder = AddComponent<ReplayOneShotSound>(source);
    recorder->Note({.Clip = clip, .Pitch = source.GetPitch(), .Volume = volume});
}

void ReplayOneShotSound::Show(const ReplayOneShotEvent& shot) {
    if (!AreSoundsReplayed()) return;
    const Ref<AudioSource> source = GetComponent<AudioSource>();
    source->SetPitch(shot.Pitch);
    source->PlayOneShot(shot.Clip, shot.Volume);
}

void PlaySound(const Script& script, AudioClip* clip, float pitch, float volume) {
    const Ref<AudioSource> source = script.GetComponent<AudioSource>();
    source->SetVolume(GameState::SoundVolume);
    source->SetPitch(pitch);
    ReplayOneShotSound::Play(*source, clip, volume);
}

IMPLEMENT_SCRIPT(ReplayAudioSource)
IMPLEMENT_SCRIPT(ReplayAudioController)
IMPLEMENT_SCRIPT(ReplayOneShotSound)
