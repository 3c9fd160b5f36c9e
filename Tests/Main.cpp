#include "Game/Scripts.h"
#include "Runtime/Engine/Engine.h"
#include "Runtime/Utilities/LogReporter.h"

#include <gmock/gmock.h>

int main(int argumentCount, char** arguments) {
    testing::InitGoogleMock(&argumentCount, arguments);
    SetConsoleOutputStream(stdout);
    InitializeEngine();
    RegisterGameScripts();
    return RUN_ALL_TESTS();
}
