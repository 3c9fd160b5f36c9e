#pragma once

#include "Game/Online/ContentFolder.h"
#include "Game/Online/LevelServer.h"
#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/Audio/AudioSource.h"

#include <set>

/// Plays one piece of music after the other through all scenes, by chance, and none again before all have been heard.
///
/// It takes the server's tracks, and stores each that it has downloaded. When the server fails it takes the stored
/// ones, and without those, or without a server, the game's own.
class MusicManager : public Script {
public:
    ScriptArray<Ref<AudioClip>> OwnPieces;
    SCRIPT_FIELDS(OwnPieces)

    void Awake();
    void Start() { StartCoroutine(PlayMusicRoutine()); }
    void Update();

private:
    Coroutine PlayMusicRoutine();
    /// Fills the list of tracks.
    Coroutine DownloadFileRoutine();
    /// Gives the source its next clip.
    Coroutine DownloadContentRoutine();

    void UseStoredTracks();
    LevelServer::Track ChooseTrack();
    Ref<AudioClip> ChooseOwnPiece();
    /// The index of one that hasn't been played, which counts as played from now on. Not the same one twice running.
    size_t Choose(const std::vector<std::string>& names);
    /// False for a clip without sound.
    bool PrepareTrack(const LevelServer::Track& track, const Ref<AudioClip>& clip);
    void Prepare(const Ref<AudioClip>& clip, float seconds);

    Ref<AudioSource> m_Source;
    const ContentFolder m_Folder{"Music"};
    std::string m_TrackBase;                  ///< the beginning of the tracks' addresses
    std::vector<LevelServer::Track> m_Tracks; ///< without those that have failed
    std::set<std::string> m_PlayedTracks;
    bool m_IsWorking = false; ///< one of the two download routines

    // What the source has.
    std::string m_TrackName;
    float m_TrackLength = 0;
    Ref<AudioClip> m_DownloadedClip;
    std::future<void> m_Storing;
};
