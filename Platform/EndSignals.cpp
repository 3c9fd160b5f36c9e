#include "Platform/EndSignals.h"

#include <atomic>
#include <csignal>

static constinit std::atomic<bool> s_HasCome = false;

static void Catch(int signal, int flags) {
    struct sigaction action = {};
    sigaction(signal, nullptr, &action);
    if (action.sa_handler == SIG_IGN) return; // as whoever started the program wants it
    action.sa_handler = [](int) { s_HasCome = true; };
    action.sa_flags = SA_RESTART | flags;
    sigaction(signal, &action, nullptr);
}

void CatchEndSignals() {
    Catch(SIGINT, SA_RESETHAND);
    Catch(SIGTERM, SA_RESETHAND);
    Catch(SIGHUP, 0); // comes from both the terminal and its shell
}

bool TakeEndSignal() { return s_HasCome.exchange(false); }
