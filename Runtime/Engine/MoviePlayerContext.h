// Movies over the whole screen, for plug-ins. The game is paused from the making of a context to the movie's end, and
// touches go to the movie. There is one at a time: a new one ends the one before.
#pragma once

#include "Platform/SystemViews.h"
#include "Runtime/Settings/ScreenManager.h"

#include <optional>

namespace Nuvak {

/// For a player that has to load a movie before it plays, and needs a rest after each.
class MoviePlayerContext : private SystemMoviePlayer::Observer {
public:
    MoviePlayerContext(std::string url, const MovieSettings& settings)
        : MoviePlayerContext(std::move(url), settings, true) {}
    ~MoviePlayerContext() override { Finish(); }
    MoviePlayerContext(const MoviePlayerContext&) = delete;
    MoviePlayerContext& operator=(const MoviePlayerContext&) = delete;

    /// Null when no movie plays or is about to.
    static MoviePlayerContext* GetCurrent();
    static bool IsPlaying() { return GetCurrent() != nullptr; }
    void Finish();

    // For the player, also while it is paused.
    void Update();
    void TouchEnded();

protected:
    MoviePlayerContext(std::string url, const MovieSettings& settings, bool preloads);

private:
    void ActuallyStartTheMovie();
    void Play();
    void MoviePreloadDidFinish(const std::string& error) override;
    void MoviePlayBackDidFinish() override { Finish(); }

    const std::string m_Url;
    const MovieSettings m_Settings;
    const bool m_Preloads;
    std::optional<double> m_DueTime; // while the movie player rests
    std::optional<double> m_PlayTime;
};

/// For a player that starts at once, and turns with the device.
class MoviePlayerContext_OS_3_2 : public MoviePlayerContext {
public:
    MoviePlayerContext_OS_3_2(std::string url, const MovieSettings& settings)
        : MoviePlayerContext(std::move(url), settings, false) {}

    /// Only where the game would.
    static bool ShouldAutorotateTo(ScreenOrientation orientation);
};

} // namespace Nuvak
