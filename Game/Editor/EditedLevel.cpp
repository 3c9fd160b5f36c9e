#include "Game/Editor/EditedLevel.h"

#include "Game/Editor/EditorCamera.h"
#include "Game/GameState.h"
#include "Game/Levels/ThingName.h"
#include "Game/Objects/Things.h"
#include "Game/Support/LevelPointer.h"
#include "Runtime/Audio/AudioSource.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr int kMostSerials = 1'000'000; ///< whatever a file says, there is room to count on

/// Angles come back from a rotation with other last digits, and that is enough for a ride to go another way.
static void KeepUnturnedAngles(LevelObjectRecord& record, const ScriptArray<LevelObjectRecord>& before) {
    constexpr float kRounding = 0.001f;
    const auto old = std::ranges::find(before, record.Name, &LevelObjectRecord::Name);
    if (old == before.end()) return;
    const Vector3 turn = record.Euler - old->Euler;
    const auto isNone = [](float degrees) { return std::abs(std::remainder(degrees, 360.0f)) < kRounding; };
    if (isNone(turn.x) && isNone(turn.y) && isNone(turn.z)) record.Euler = old->Euler;
}

void EditedLevel::LateUpdate() {
    if (m_IsRecordStale) Things::ArrangeProps();
    if (!GameState::OutlineFinished || m_Recorded.Points == GameState::GroundPoints) return;
    m_Recorded.Points = GameState::GroundPoints;
    m_HasNews = true;
}

bool EditedLevel::HasLandscape() const { return GameState::LandscapeBuilt; }

void EditedLevel::Clear() {
    m_Recorded = m_InFile = LevelStore();
    m_OwnFileName.clear();
    RebuildThings();
    Builder->RemoveLevel();
    GameState::ResetLevel();
    GameState::NewOutlineWanted = true;
}

void EditedLevel::Build(const LevelStore& level, Source source) {
    m_Recorded = level;
    m_InFile = source == Source::OwnFile || source == Source::OtherFile ? level : LevelStore();
    m_OwnFileName = source == Source::OwnFile ? level.LevelName : "";
    GameState::GroundPoints = level.Points;
    Drawing->AddPoint();
    if (source != Source::DrawnLine) BuildLandscape();
    GameState::CloseToolWindows();
    GameState::TestStartChosen = false;
    EditorCamera::ShowWholeLevel();
}

void EditedLevel::BuildNextLandscape() {
    Record();
    m_Recorded.HeaderInt = HasLandscape() ? (m_Recorded.GetLandscape() + 1) % GameState::kLandscapeCount : 0;
    for (LevelObjectRecord& record : m_Recorded.Records) record.Value = m_Recorded.GetLandscape();
    BuildLandscape();
}

void EditedLevel::BuildLandscape() {
    Builder->BuildLevel(m_Recorded.GetLandscape());
    GameState::LandscapeBuilt = true;
    RebuildThings();
}

void EditedLevel::RebuildThings() {
    Things::RemoveAll();
    GameState::NewThingHeld = m_IsRecordStale = false;
    m_HasNews = true;
    m_IsCrowded = m_Recorded.IsCrowded();
    m_PlaceCounter = 0;
    for (const LevelObjectRecord& record : m_Recorded.Records) {
        Things::Place(record);
        m_PlaceCounter = Mathf::Max(m_PlaceCounter, ThingName::Parse(record.Name).value().serial % kMostSerials);
    }
    Things::ArrangeProps();
}

void EditedLevel::PlaceObjectAtPointer(int kind) {
    Things::PlaceNew(kind, ++m_PlaceCounter, LevelPointer::GetPosition());
    GameState::NewThingHeld = true;
    NoteChange();
}

void EditedLevel::NoteChange() {
    m_HasJustChanged = true;
    if (!std::exchange(m_IsRecordStale, true)) StartCoroutine(RecordWhenSettled());
}

Coroutine EditedLevel::RecordWhenSettled() {
    // What has been removed is there until the end of its frame.
    while (std::exchange(m_HasJustChanged, false) || Input::GetTouchCount() > 0) co_yield nullptr;
    const size_t before = m_Recorded.Records.size();
    Record();
    const size_t count = m_Recorded.Records.size();
    if (count == before) co_return;
    // From where the ground is drawn a thing is a speck.
    if (before == 0) GetComponent<EditorCamera>(Camera::GetMain())->ComeCloserTo(m_Recorded.Records[0].Position);
    GetComponent<AudioSource>()->PlayOneShot(count > before ? PlaceSound : RemoveSound, GameState::SoundVolume);
}

void EditedLevel::Record() {
    if (!m_IsRecordStale) return;
    const ScriptArray<LevelObjectRecord> before = std::exchange(m_Recorded.Records, {});
    for (const Ref<EditableObject>& thing : Things::FindAll()) {
        m_Recorded.MakeRecord(thing->GetGameObject(), thing->Dynamic);
        KeepUnturnedAngles(m_Recorded.Records.back(), before);
    }
    Things::ArrangeProps();
    m_IsCrowded = m_Recorded.IsCrowded();
    m_IsRecordStale = false;
    m_HasNews = true;
    if (LevelPointer::IsHeld()) NoteChange(); // the next drag has begun
}

void EditedLevel::NoteSaved(const LevelStore& level) {
    m_InFile = level;
    m_OwnFileName = level.LevelName;
    m_HasNews = true;
}

void EditedLevel::CheckOwnFile() {
    if (m_OwnFileName.empty()) return;
    LevelStore file(m_OwnFileName);
    if (file.Exists(LevelStore::kOwn)) file.Read(LevelStore::kOwn);
    if (file.HasTrackOf(m_InFile)) return;
    m_InFile = LevelStore();
    m_OwnFileName.clear();
    m_HasNews = true;
}

bool EditedLevel::HasUnsavedWork() const { return !m_Recorded.HasTrackOf(m_InFile); }

IMPLEMENT_SCRIPT(EditedLevel)
