#include "NuvakEngine/Game.h"
#include "Platform/PlayerPrefs.h"
#include "Runtime/BaseClasses/TagManager.h"
#include "Runtime/Engine/Engine.h"
#include "Runtime/Graphics/Texture.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Tests/TemporaryFolder.h"

#include <gmock/gmock.h>

using namespace Nuvak;

// GCC 12's sanitiser guesses where the thread-local data of loaded libraries lie. When a block happens to start 16
// bytes into a page it guesses wrong, and the leak check at the end crashes.
//
// From GCC 13 on, it keeps local variables apart from the stack unless told otherwise. Each exception leaves some of
// them behind, and a test with many exceptions then spends most of its time looking for room.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0:detect_stack_use_after_return=0"; }

namespace {

/// What a player leaves to the process, such as the size of its window among the preferences, isn't for the next test.
class FreshStart : public testing::EmptyTestEventListener {
    void OnTestStart(const testing::TestInfo&) override {
        PlayerPrefs::Open("");
        TagManager::SetupBuiltinTagsAndLayers();
        Texture::SetAnisotropicFilteringMode(kAnisotropicEnable);
    }
};

} // namespace

int main(int argumentCount, char** arguments) {
    testing::InitGoogleMock(&argumentCount, arguments);
    const TemporaryFolder userFiles; // no test touches those of whoever runs it
    setenv("XDG_DATA_HOME", userFiles.GetPath().c_str(), true);
    SetConsoleOutputStream(stdout);
    InitializeEngine();
    RegisterGameScripts();
    testing::UnitTest::GetInstance()->listeners().Append(new FreshStart);
    return RUN_ALL_TESTS();
}
