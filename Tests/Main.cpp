#include "Runtime/BaseClasses/Messages.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Engine/Classes.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Thread.h"

#include <gmock/gmock.h>

int main(int argumentCount, char** arguments) {
    testing::InitGoogleMock(&argumentCount, arguments);
    RecordMainThread();
    SetConsoleOutputStream(stdout);
    RegisterIncludedClasses();
    TagManager::SetupBuiltinTagsAndLayers();
    InitializeClasses();
    FinishMessageRegistration();
    return RUN_ALL_TESTS();
}
