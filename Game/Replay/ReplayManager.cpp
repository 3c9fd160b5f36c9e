#include "Game/Replay/ReplayManager.h"

#include "Game/Replay/ReplayRecorder.h"
#include "Runtime/Scripting/ImplementScript.h"

template <class... Arguments>
void ReplayManager::TellAll(void (ReplayRecorder::*step)(Arguments...), Arguments... arguments) {
    for (ReplayRecorder* recorder : m_Recorders)
        if (recorder) (recorder->*step)(arguments...);
}

bool ReplayManager::IsTakingRecords() {
    const ReplayManager* manager = Instance;
    return manager && manager->ReplayActive && manager->m_FrameCount < manager->MaxFrames &&
           !(manager->IsRecording || manager->ReplayPaused || manager->ReplayRewind || manager->ReplayPlaying);
}

void ReplayManager::Join(ReplayRecorder& recorder) {
    m_Recorders.emplace_back(recorder);
    recorder.Discard(MaxFrames);
}

void ReplayManager::Update() {
    if (IsRecording) return Discard();
    if (ReplayPaused) return Hold();
    if (ReplayRewind) return Rewind();
    if (ReplayPlaying) Play();
}

void ReplayManager::LateUpdate() {
    if (!IsTakingRecords()) return;
    m_LastRecordTime = GetReplayTime();
    ++m_FrameCount;
    TellAll(&ReplayRecorder::Record, m_LastRecordTime);
}

void ReplayManager::Discard() {
    ReturnToLive();
    m_FrameCount = 0;
    std::erase_if(m_Recorders, [](const Ref<ReplayRecorder>& recorder) { return !recorder; });
    TellAll(&ReplayRecorder::Discard, MaxFrames);
}

void ReplayManager::Hold() {
    RecordStartTime += Time::GetDeltaTime();
    if (m_HasTakenOver) TellAll(&ReplayRecorder::Hold);
}

void ReplayManager::Rewind() {
    TakeOver();
    RecordStartTime = Time::GetTime();
    TellAll(&ReplayRecorder::Rewind);
    Play();
}

void ReplayManager::Play() {
    TakeOver();
    TellAll(&ReplayRecorder::Replay, GetReplayTime());
    ReplayEnded = GetReplayTime() >= m_LastRecordTime;
}

void ReplayManager::TakeOver() {
    if (!std::exchange(m_HasTakenOver, true)) TellAll(&ReplayRecorder::TakeOver);
}

void ReplayManager::ReturnToLive() {
    ReplayRewind = ReplayPlaying = ReplayEnded = false;
    if (std::exchange(m_HasTakenOver, false)) TellAll(&ReplayRecorder::Release);
}

IMPLEMENT_SCRIPT(ReplayManager)
