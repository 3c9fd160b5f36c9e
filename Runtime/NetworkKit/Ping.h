// How long any machine takes to answer an ICMP echo. The waiting is done on a thread, one ping after the other.
#pragma once

#include "Runtime/Utilities/Thread.h"

#include <deque>
#include <memory>
#include <string>

namespace Nuvak {

struct PingTime {
    const std::string ip;
    std::atomic<int> time = -1; ///< in milliseconds; stays so without an answer
    std::atomic<bool> isDone = false;
};

class PingWorker {
public:
    ~PingWorker() { Stop(); }

    /// `ip` is a dotted address.
    std::shared_ptr<const PingTime> Queue(std::string ip);
    /// Begins the next ping when the last is done.
    void Update();
    /// Those that wait are done, without a time.
    void Stop();

private:
    std::deque<std::shared_ptr<PingTime>> m_Queue;
    Thread m_Thread;
};

/// Sends an echo request through a connected socket and waits a second for the answer. Milliseconds, or -1.
int MeasureEcho(int socket);

} // namespace Nuvak
