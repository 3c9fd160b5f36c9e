// How far one clip has played in one Animation, how fast, and with what weight.
//
// A state's time runs on without bounds. The wrap mode lays the clip along it in passes: one for a clip that plays
// once, one after the other for a loop, every second one mirrored for ping-pong. Events are fired pass by pass, so a
// long frame fires what many short ones would.
#pragma once

#include "Runtime/Animation/AnimationClip.h"

#include <memory>
#include <optional>

namespace Nuvak {

class AnimationState {
public:
    /// A state with no more weight than this isn't sampled.
    static constexpr float kLeastWeight = 0.0001f;
    /// A fade of no more seconds than this is a jump.
    static constexpr float kShortestFade = 0.001f;

    /// Disabled, at time 0.
    AnimationState(std::string name, AnimationClip* clip, WrapMode wrapMode);

    const std::string& GetName() const { return m_Name; }
    /// Null once the clip is destroyed.
    Checked<AnimationClip> GetClip() const { return m_Clip; }
    /// Whether it is one that Animation::QueueCrossFade has made.
    bool IsQueuedCopy() const { return m_IsQueuedClone; }
    /// The time of the clip's end.
    float GetLength() const { return m_Range.end; }

    float GetTime() const { return static_cast<float>(m_Time); }
    /// Jumps, without the events on the way.
    void SetTime(float time);
    float GetSpeed() const { return m_Speed; }
    void SetSpeed(float speed);
    WrapMode GetWrapMode() const { return m_WrapMode; }
    void SetWrapMode(WrapMode mode);
    /// States of higher layers take their share of the weight first.
    int GetLayer() const { return m_Layer; }
    void SetLayer(int layer);

    bool GetEnabled() const { return m_IsEnabled; }
    void SetEnabled(bool enabled);
    float GetWeight() const { return m_Weight; }
    /// Ends a fade.
    void SetWeight(float weight);
    void SetWeightKeepingFade(float weight) { m_Weight = weight; }
    void FadeTo(float weight, float seconds, bool stopWhenFaded);
    /// Disables and rewinds it.
    void Stop();

    /// For the clip: null at its end.
    void OnClipChanged(AnimationClip* clip);

private:
    friend class Animation;
    friend class AnimationBlender;

    struct Fade {
        float target, speed;
        bool stopsState;
    };

    enum class CursorState {
        Lost,        ///< the time or the direction was changed
        BeforeEvent, ///< its event is the next to fire
        AtEvent,     ///< its event has fired, and halted or turned the state
    };

    /// Moves on to a time of the game, and fires events on the way to the scripts beside `player`.
    void UpdateAnimation(double gameTime, const Component& player);
    void UpdateFading(float deltaTime);
    float GetRemainingPlayTime() const;

    // Passes are whole numbers, of any size.
    bool Repeats() const;
    double GetPassAt(double time) const;
    bool IsMirrored(double pass) const;
    float ToClipTime(double time, double pass) const;
    double FromClipTime(float clipTime, double pass) const;
    /// 1 when the clip's time grows in the cursor's pass, else -1.
    int GetClipDirection() const;

    void FireEvents(double from, const Component& player);
    bool FireEventsUpTo(float clipTime, const Component& player);
    void PlaceCursor(float clipTime, bool includeThatTime);

    // What is blended. A state that has just faded out is sampled once more, so that a clip ends on its last pose, but
    // with so little weight that it shows only where nothing else plays.
    bool IsSampled() const { return m_Clip && (m_IsEnabled ? m_Weight > kLeastWeight : m_FinalTime.has_value()); }
    float GetSampleWeight() const { return m_IsEnabled ? m_Weight : kLeastWeight * 1.001f; }
    float GetSampleTime() const;

    std::string m_Name;
    AnimationClip* m_Clip = nullptr;
    ListNode<AnimationState> m_ClipNode{*this};
    TimeRange m_Range;
    WrapMode m_WrapMode;
    int m_Layer = 0;

    bool m_IsEnabled = false;
    double m_Time = 0;
    double m_LastGameTime = 0;
    bool m_HasRested = false; // unseen or disabled since then: only the last loop is made up for
    float m_Speed = 1;
    std::optional<float> m_FinalTime;

    float m_Weight = 0;
    std::optional<Fade> m_Fade;
    float m_FadeOutLength = 0; // a clip that plays once begins to fade this long before its end

    CursorState m_CursorState = CursorState::Lost;
    double m_CursorPass = 0;
    int m_CursorEvent = 0;

    bool m_IsQueuedClone = false; // goes when it stops
    bool m_IsDiscarded = false;

    std::vector<const void*> m_BoundCurves; // for each of the blender's targets a curve of its type, or null
    bool m_NeedsBinding = true;
};

/// How scripts hold a state. It is false once the state is gone, and using it then is an error.
class AnimationStateRef {
public:
    AnimationStateRef() = default;
    AnimationStateRef(const std::shared_ptr<AnimationState>& state) : m_State(state) {}

    explicit operator bool() const { return !m_State.expired(); }
    AnimationState& operator*() const;
    AnimationState* operator->() const { return &**this; }

private:
    std::weak_ptr<AnimationState> m_State;
};

} // namespace Nuvak
