// What all recorders have in common. There are two kinds: those that sample a state in every frame, and those that are
// told of events.
#pragma once

#include "Game/Replay/ReplayManager.h"
#include "Game/Replay/ReplayTrack.h"

/// Keeps one aspect of its game object for the ReplayManager, which calls it. Times are replay times.
class ReplayRecorder : public Script {
public:
    void Awake() {
        if (ReplayManager::Instance) ReplayManager::Instance->Join(*this);
    }

    /// Drops its records, and makes room for so many.
    virtual void Discard(int room) = 0;
    virtual void Record(float) {}

    /// Before playback: notes the live state.
    virtual void TakeOver() {}
    virtual void Rewind() = 0;
    virtual void Replay(float time) = 0;
    virtual void Hold() {}
    /// After playback: puts the live state back.
    virtual void Release() {}

protected:
    static bool AreSoundsReplayed() { return ReplayManager::Instance->IsReplaying; }
};

/// Samples the `Subject` component beside it.
template <class Subject, class Frame> class ReplaySampler : public ReplayRecorder {
public:
    ReplayTrack<Frame> Frames;

    void Awake() {
        m_Subject = GetComponent<Subject>();
        if (m_Subject) ReplayRecorder::Awake();
    }

    void Discard(int room) override { Frames.Reset(room); }
    void Record(float time) override {
        Frame frame = Sample();
        frame.Time = time;
        Frames.AddSample(frame);
    }
    void TakeOver() override { m_Live = Sample(); }
    void Rewind() override { Frames.Rewind(); }
    void Replay(float time) override {
        if (const std::optional<Frame> frame = Frames.GetSample(time)) Show(*frame);
    }
    void Release() override { Show(m_Live); }

protected:
    virtual Frame Sample() = 0;
    virtual void Show(const Frame& frame) = 0;

    Ref<Subject> m_Subject;

private:
    Frame m_Live;
};

/// Plays each of its events when it is due.
template <class Event> class ReplayEventRecorder : public ReplayRecorder {
public:
    ReplayTrack<Event> Events;

    void Discard(int room) override { Events.Reset(room); }
    void Rewind() override { Events.Rewind(); }
    void Replay(float time) override {
        while (const Event* event = Events.TakeDue(time)) Show(*event);
    }

protected:
    /// As of now, if a recording runs.
    void Note(Event event) {
        if (!ReplayManager::IsTakingRecords()) return;
        event.Time = ReplayManager::Instance->GetReplayTime();
        Events.Add(event);
    }
    virtual void Show(const Event& event) = 0;
};
