#pragma once

#include "Benchmarks/Pairs.h"
#include "Platform/Clock.h"
#include "Platform/Folders.h"
#include "Runtime/Engine/Player.h"
#include "Runtime/GfxDevice/GL.h"
#include "Tests/DataFolder.h"

#include <cstdlib>

#include <sched.h>

using namespace Nuvak;

/// The real game on a driven clock: on two cores, without a display or a graphics card, and as in a first run.
class RunningGame {
public:
    RunningGame() {
        cpu_set_t cores;
        sched_getaffinity(0, sizeof cores, &cores);
        for (int core = CPU_SETSIZE - 1; CPU_COUNT(&cores) > 2; --core) CPU_CLR(core, &cores);
        sched_setaffinity(0, sizeof cores, &cores);
        setenv("LP_NUM_THREADS", "2", true);
        setenv("SDL_VIDEODRIVER", "offscreen", true);
        setenv("MESA_SHADER_CACHE_DISABLE", "true", true);
        m_Player = Player::Start(m_Data.GetPath());
    }

    void Send(PlatformEvent event) { m_Player->GetEvents().Push(std::move(event)); }

    /// In milliseconds.
    double RunFrame() {
        m_Clock.Advance(1.0 / 30);
        return MillisecondsOf([&] {
            m_Player->RunFrame();
            glFinish();
        });
    }

private:
    const DataFolder m_Data;
    const OtherHome m_Home;
    DrivenClock m_Clock;
    std::unique_ptr<Player> m_Player;
};
