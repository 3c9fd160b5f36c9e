#pragma once

#include "Game/Editor/DrawingTool.h"
#include "Game/Levels/LevelBuilder.h"
#include "Game/Levels/LevelStore.h"

/// The level on the screen, and beside it what a file would hold of it. That record follows every change, and the
/// things are made anew from it after a test ride and for another landscape: so neither can lose or wear anything.
class EditedLevel : public Script {
public:
    Ref<LevelBuilder> Builder;
    Ref<DrawingTool> Drawing;
    Ref<AudioClip> PlaceSound, RemoveSound;
    SCRIPT_FIELDS(Builder, Drawing, PlaceSound, RemoveSound)

    enum class Source { OwnFile, OtherFile, Draft, DrawnLine };

    void LateUpdate();

    /// Back to the empty board.
    void Clear();
    /// With a landscape, unless it is a line that has none yet.
    void Build(const LevelStore& level, Source source);
    void BuildNextLandscape();
    void RebuildThings();
    bool HasLandscape() const;
    /// See LevelStore.
    bool IsCrowded() const { return m_IsCrowded; }

    void PlaceObjectAtPointer(int kind);
    /// Whoever changes a thing says so. It is recorded once the pointer has let go.
    void NoteChange();
    /// Without waiting for that.
    void Record();
    const LevelStore& GetRecorded() const { return m_Recorded; }
    /// Whether the record has changed, or been saved, since the last call.
    bool TakeNews() { return std::exchange(m_HasNews, false); }

    void NoteSaved(const LevelStore& level);
    /// When somebody has changed or removed its file, the level is unsaved work again.
    void CheckOwnFile();
    bool HasUnsavedWork() const;
    /// As LevelStore::GetTrackDigest. Empty without a file.
    std::string GetSavedTrack() const { return m_InFile.Points.empty() ? "" : m_InFile.GetTrackDigest(); }
    /// The name of the player's own file that it came from or went to; empty without one.
    const std::string& GetOwnFileName() const { return m_OwnFileName; }
    bool IsUploadReady() const { return !m_OwnFileName.empty() && !HasUnsavedWork(); }

private:
    void BuildLandscape();
    Coroutine RecordWhenSettled();

    LevelStore m_Recorded;
    LevelStore m_InFile; ///< as it was last opened or saved
    std::string m_OwnFileName;
    int m_PlaceCounter = 0; ///< the highest serial of a thing
    bool m_IsRecordStale = false;
    bool m_HasJustChanged = false;
    bool m_IsCrowded = false;
    bool m_HasNews = false;
};
