// A replay doesn't simulate the ride again. Recorders beside all that moves, shines or sounds note what it does, and
// later make it do the same while its physics and scripts rest. The manager is their clock and tells them, once a
// frame, which of the two is asked for; RideReplay works its flags.
#pragma once

#include "NuvakEngine/NuvakEngine.h"

class ReplayRecorder;

class ReplayManager : public Script {
public:
    /// The one of the scene. Where there is none, nothing is recorded.
    static inline Ref<ReplayManager> Instance;
    SCRIPT_STATICS(Instance)

    // The first of these that is set says what the frame does.
    bool IsRecording = false;   ///< not what it says: all records are dropped
    bool ReplayPaused = false;  ///< all holds still
    bool ReplayRewind = false;  ///< all shows its first record
    bool ReplayPlaying = false; ///< all shows its record of the replay time
    bool ReplayActive = false;  ///< all is recorded

    bool IsReplaying = false; ///< playback has its sounds
    bool ReplayEnded = false; ///< playback has shown the last record
    int MaxFrames = 0;        ///< a recording keeps no more
    float RecordStartTime = 0;
    SCRIPT_FIELDS(IsRecording, ReplayPaused, ReplayRewind, ReplayPlaying, ReplayActive, IsReplaying, ReplayEnded,
                  MaxFrames, RecordStartTime)

    /// Whether what happens now belongs into a recording.
    static bool IsTakingRecords();

    void Awake() { Instance = this; }
    /// Plays back before the scripts that follow what moves, such as shadows.
    void Update();
    /// Records after those that move it.
    void LateUpdate();

    /// Recorders are called in the order in which they joined, so a father joins before his children.
    void Join(ReplayRecorder& recorder);
    /// Ends playback. All goes on from where it was before.
    void ReturnToLive();

    float GetReplayTime() const { return Time::GetTime() - RecordStartTime; }

private:
    template <class... Arguments> void TellAll(void (ReplayRecorder::*step)(Arguments...), Arguments... arguments);
    void Discard();
    void Hold();
    void Rewind();
    void Play();
    void TakeOver();

    std::vector<Ref<ReplayRecorder>> m_Recorders;
    int m_FrameCount = 0;
    float m_LastRecordTime = 0;
    bool m_HasTakenOver = false;
};
