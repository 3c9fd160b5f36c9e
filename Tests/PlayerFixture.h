#pragma once

#include "Platform/Clock.h"
#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Engine/Player.h"
#include "Tests/DataFolder.h"

#include <gtest/gtest.h>

#include <optional>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// Runs the real player without a display, on a clock that the test drives and on content that it makes:
///
///     StartPlayer(R"(
///     BuildSettings: {levels: [Levels/First]}
///     --- # Levels/First
///     objects: [Bike]
///     )");
///     RunFrames(3);
class PlayerFixture : public testing::Test {
protected:
    PlayerFixture();

    void StartPlayer(std::string_view content);
    /// On a folder that outlives the player.
    void StartPlayer(const DataFolder& data);
    void StopPlayer() { m_Player.reset(); }
    /// Runs frames of a thirtieth of a second. False once the game is over.
    bool RunFrames(int count = 1);
    /// From here on frames really take their time, and the player hears of the user what SDL tells.
    void GoLive() { m_Clock.reset(); }

    /// A finger on a pixel, counted from the top left as scripts count them.
    void Touch(TouchPhase phase, float x, float y, int finger = 0);
    /// A short one, and the frame in which what it asked for happens.
    void Click(Vector2f pixel);
    void Send(PlatformEvent event) { m_Player->GetEvents().Push(std::move(event)); }

    /// What the last frame shows, as 0xRRGGBBAA, counted from the top left.
    uint32_t GetPixel(int x, int y) const;

    /// The active game object of the name; null without one.
    static GameObject* FindGameObject(std::string_view name);

private:
    std::optional<DataFolder> m_Data;
    std::optional<DrivenClock> m_Clock{std::in_place};
    std::unique_ptr<Player> m_Player;
};

} // namespace Tests
} // namespace Nuvak
