// The program that people play.

#include "NuvakEngine/Game.h"
#include "Platform/EndSignals.h"
#include "Player/CommandLine.h"
#include "Runtime/Utilities/LogReporter.h"

using namespace Nuvak;

int main(int argumentCount, char** arguments) {
    SetConsoleOutputStream(stdout);
    CatchEndSignals();
    RegisterGameScripts();
    return RunPlayer({arguments + 1, arguments + argumentCount});
}
