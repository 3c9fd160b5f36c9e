#pragma once

#include "Platform/Folders.h"
#include "Runtime/Web/WWW.h"
#include "Tests/PlayerFixture.h"
#include "Tests/TestServer.h"

#include <thread>

namespace Nuvak {
inline namespace Tests {

/// A small player with folders of its own, and a server.
class WebFixture : public PlayerFixture {
protected:
    WebFixture() { StartPlayer(m_Project); }
    ~WebFixture() override { StopPlayer(); }

    /// Waits in real time, in which the player's clock stands.
    static bool Eventually(const std::function<bool()>& isSo) {
        for (int i = 0; i < 100000 && !isSo(); ++i) std::this_thread::sleep_for(std::chrono::microseconds(200));
        return isSo();
    }
    static WWW Finish(const WWW& request) {
        EXPECT_TRUE(Eventually([&] { return request.IsDone(); }));
        return request;
    }

    const OtherHome m_Home;
    TestServer m_Server;
    const DataFolder m_Project{R"(
BuildSettings: {levels: [Levels/First, Levels/Second]}
PlayerSettings: {defaultScreenWidth: 16, defaultScreenHeight: 16}
--- # Levels/First
objects: [Waiter]
--- # Levels/Second
objects: []
)"};
};

} // namespace Tests
} // namespace Nuvak
