// The mixer adds up to a hundred channels, each directly or through a group with its effects. The sum gets the reverb
// of the place, the master group's effects and volume, and a limiter.
//
// The main thread steers it and the output thread renders, under one lock. Nothing slow happens under that lock: sounds
// are opened before it is taken and freed after, and never by the output thread. A channel that is stopped, paused or
// moved has its last few milliseconds rendered at once, fading away, into the start of the next block. So none of these
// clicks, and yet each is done when its call returns.
#pragma once

#include "Runtime/AudioKit/Reverb.h"
#include "Runtime/AudioKit/Voice.h"
#include "Runtime/Utilities/Mutex.h"

#include <optional>

namespace Nuvak {

class Mixer;

/// Channels that pass through the same effects, in the order in which those were added.
class ChannelGroup {
public:
    explicit ChannelGroup(Mixer& mixer);
    /// Its channels must be gone. What still rings in its effects fades away.
    ~ChannelGroup();

    /// Takes the effect from whatever group it is in.
    void AddEffect(Effect& effect);

private:
    friend class Channel;
    friend class Mixer;

    void ApplyEffects(size_t frames);
    std::span<float> GetMix(size_t frames) { return std::span(m_Mix).first(2 * frames); }
    /// Drops the frames that were used. Fades may reach beyond them.
    void Consume(size_t frames);

    Mixer& m_Mixer;
    std::array<float, 2 * kBlockFrames> m_Mix = {};
    List<Effect> m_Effects;
    bool m_HasBegun = false;
    ListNode<ChannelGroup> m_Node{*this};
};

/// Owns one play of a sound, and stops it when it goes. It is false once the sound has ended or has had to give way;
/// then its calls do nothing.
class Channel {
public:
    Channel() = default;
    Channel(Channel&& other) noexcept { std::swap(m_Play, other.m_Play); }
    Channel& operator=(Channel other) noexcept {
        std::swap(m_Play, other.m_Play);
        return *this;
    }
    ~Channel();

    explicit operator bool() const;

    void SetSettings(const ChannelSettings& settings);
    /// Null for the master group.
    void SetGroup(ChannelGroup* group);

    bool IsPaused() const;
    void SetPaused(bool isPaused);
    /// It is silent and stands still until the mixer's clock says so.
    void SetStartClock(uint64_t clock);

    int64_t GetFrame() const;
    /// A frame beyond the sound's end is ignored.
    void SetFrame(int64_t frame);
    const SoundFormat& GetFormat() const { return m_Play.format; }

private:
    friend class Mixer;
    /// Runs a function on its slot, under the lock. False when it has none any more.
    bool WithSlot(const auto& function) const;

    struct {
        Mixer* mixer = nullptr;
        size_t slot = 0;
        uint64_t number = 0; // tells it from later plays in the same slot
        SoundFormat format;
    } m_Play;
};

class Mixer {
public:
    static constexpr size_t kChannelCount = 100;

    /// A channel that is paused at the sound's start. When all are taken, the least important gives way, and of those
    /// the quietest; that may be the new one.
    Channel Play(std::shared_ptr<const Sound> sound, const ChannelSettings& settings);
    void StopChannelsOf(const Sound& sound);

    /// While the lock is held nothing is rendered and the clock stands.
    [[nodiscard]] std::unique_lock<Mutex> Lock() { return std::unique_lock(m_Mutex); }
    /// The frames rendered so far, without those while it was held.
    uint64_t GetClock();

    ChannelGroup& GetMasterGroup() { return m_Master; }
    /// Takes an effect from its group, without a crackle.
    void Release(std::unique_ptr<Effect> effect);
    /// Frees those that have faded away since they were released. For every frame of the game.
    void FreeReleasedEffects();
    void SetVolume(float volume);
    void SetMono(bool isMono);
    /// Everything stands still, and goes on from there.
    void SetHeld(bool isHeld);
    /// For the channels that are in space. With a share of 0 nothing more goes into it.
    void SetReverb(const ReverbProperties& properties, float share);

    /// The next frames of the mix, left and right in turn. For the output thread: it never allocates and never waits
    /// for a file. A stream that isn't ready is late.
    void Render(std::span<float> output);
    /// For when no device sets the pace: here no stream is late.
    void RenderOffline(std::span<float> output);

private:
    friend class Channel;
    friend class ChannelGroup;

    struct Slot {
        std::optional<Voice> voice; ///< one that has ended waits here for the main thread to free it
        ChannelGroup* group = nullptr;
        uint64_t number = 0, startClock = 0;
        bool isPaused = true;

        bool IsBusy() const { return voice && !voice->HasEnded(); }
    };

    /// Null when all channels are more important.
    Slot* FindSlotFor(const ChannelSettings& settings);
    void FadeOut(Slot& slot);
    /// The voice is for the caller to free, after the lock.
    std::optional<Voice> Stop(Slot& slot);

    /// How much of the last buffer the speakers have played. It is rendered at once, but heard evenly.
    double GetPlayedShare() const;

    void RenderBlock(std::span<float> output);
    void MixChannels(size_t frames, std::span<float> reverbMix);
    void AddReverb(std::span<float> reverbMix);
    void WriteOutput(std::span<float> output);

    Mutex m_Mutex;
    Streamer m_Streamer;
    std::array<Slot, kChannelCount> m_Slots;
    uint64_t m_LastNumber = 0, m_Clock = 0;
    uint64_t m_BufferClock = 0; // at the start of the last buffer
    double m_BufferTime = 0;    // when the speakers asked for it
    List<ChannelGroup> m_Groups;
    ChannelGroup m_Master{*this};
    std::vector<std::unique_ptr<Effect>> m_ReleasedEffects;

    std::unique_ptr<ReverbEffect> m_Reverb; // made when it is first needed
    ReverbProperties m_ReverbProperties;
    float m_ReverbShare = 0, m_ReverbGain = 0;

    float m_Volume = 1, m_Gain = 1, m_LimiterGain = 1;
    bool m_IsMono = false, m_IsHeld = false;
};

} // namespace Nuvak
