// A line that delays, loses and pauses, on the loopback address.
#pragma once

#include <chrono>
#include <mutex>
#include <string>
#include <thread>

namespace Nuvak {
inline namespace Tests {

/// What happens to the datagrams of one direction.
struct LineQuality {
    double loss = 0;                    ///< the part that gets lost
    std::chrono::milliseconds delay{};  ///< of each
    std::chrono::milliseconds jitter{}; ///< at most so much more, which also reorders them
    bool isPaused = false;              ///< all wait until it isn't
};

/// Passes the datagrams of one client to a port and back, on a thread of its own until it is destroyed.
class TestLine {
public:
    explicit TestLine(int serverPort, LineQuality quality = {});
    ~TestLine();

    int GetPort() const { return m_Port; }
    void SetQuality(LineQuality quality) { SetQuality(quality, quality); }
    void SetQuality(LineQuality toServer, LineQuality toClient);
    /// All bytes that came by.
    std::string GetHeard();

private:
    void Run(std::stop_token stop);

    int m_Socket, m_ServerPort, m_Port;
    std::mutex m_Mutex;
    LineQuality m_ToServer, m_ToClient;
    std::string m_Heard;
    std::jthread m_Thread;
};

} // namespace Tests
} // namespace Nuvak
