// The real game without a display, on a driven clock and with a home of its own, in which the levels that come with it
// are ridden over and over. Nothing is drawn unless a picture is taken.
#pragma once

#include "Game/Levels/LevelStore.h"
#include "Platform/Clock.h"
#include "Platform/Folders.h"
#include "Runtime/Engine/Player.h"
#include "Tests/DataFolder.h"
#include "Tests/Rider/Rider.h"
#include "Tests/Rider/Sight.h"

struct RideResult {
    bool isWon = false;
    float seconds = 0;
    float reach = 0;     ///< the greatest x
    float pitch = 0;     ///< at the end
    std::string culprit; ///< over which he has fallen
    std::optional<Sight::Encounter> shortestWarning;
    std::vector<RideKeys> keys; ///< the rider's decisions, frame by frame
};

class ProvingGround {
public:
    ProvingGround();

    /// By their shown names, in order.
    const std::vector<std::string>& GetLevels() const { return m_Levels; }
    /// Puts the track of a .level file in place of a level's own.
    void Replace(const std::string& level, const std::string& file);
    /// Without a landscape, in the one that the level was drawn in.
    void Open(const std::string& level, int bike, std::optional<int> landscape = {});

    /// From the start, as after a crash, until the rider is through, off or stuck. See Hands for `attempt`.
    RideResult Ride(const Rider& rider, int attempt);
    /// As a player does: again and again, until one is won or patience ends.
    RideResult RideUntilWon(const RidePlan& plan);

    /// During a ride: writes what the riding camera sees as a PNG.
    void TakePicture(const std::string& path);
    /// The JPEG that the editor would save with the level that has just been opened.
    std::string TakeLevelPicture();

private:
    void RunFrame();
    void RunUntil(const std::function<bool()>& isThere);
    void Restart();
    void Hold(const RideKeys& keys);

    const DataFolder m_Data;
    const OtherHome m_Home;
    std::optional<DrivenClock> m_Clock;
    std::unique_ptr<Player> m_Player;
    std::vector<std::string> m_Levels;
    LevelStore m_Level; ///< the one that is open
    RideKeys m_Held = {};
};
