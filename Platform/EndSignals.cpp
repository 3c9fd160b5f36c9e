#include "Platform/EndSignals.h"

#include <atomic>
#include <csignal>

namespace Nuvak {

static constinit std::atomic<bool> s_HasCome = false;

static void Note(int) { s_HasCome = true; }
static void PassOver(int) {}

static void Catch(int signal, void (*handler)(int), int flags = 0) {
    struct sigaction action = {};
    sigaction(signal, nullptr, &action);
    if (action.sa_handler == SIG_IGN) return; // as whoever started the program wants it
    action.sa_handler = handler;
    action.sa_flags = SA_RESTART | flags;
    sigaction(signal, &action, nullptr);
}

void CatchEndSignals() {
    Catch(SIGINT, Note, SA_RESETHAND);
    Catch(SIGTERM, Note, SA_RESETHAND);
    Catch(SIGHUP, Note);      // comes from both the terminal and its shell
    Catch(SIGPIPE, PassOver); // with SIG_IGN, the browser that the game opens would ignore it too
}

bool TakeEndSignal() { return s_HasCome.exchange(false); }

} // namespace Nuvak
