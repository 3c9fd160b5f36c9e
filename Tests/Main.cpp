#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Thread.h"

#include <gmock/gmock.h>

int main(int argumentCount, char** arguments) {
    testing::InitGoogleMock(&argumentCount, arguments);
    RecordMainThread();
    SetConsoleOutputStream(stdout);
    return RUN_ALL_TESTS();
}
