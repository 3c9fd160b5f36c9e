#include "Platform/Folders.h"

#include "Runtime/Utilities/File.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <unistd.h>

using namespace Nuvak;

TEST(Folders, FollowTheEnvironmentAndAreMadeOnDemand) {
    const std::string home = testing::TempDir() + "home" + std::to_string(getpid());
    setenv("HOME", home.c_str(), true);
    setenv("XDG_CACHE_HOME", "relative", true); // doesn't count
    setenv("XDG_DATA_HOME", (home + "/data/").c_str(), true);

    EXPECT_EQ(GetDocumentsPath(), home + "/data/nuvak/Documents");
    EXPECT_EQ(GetCachesPath(), home + "/.cache/nuvak");
    EXPECT_EQ(GetPreferencesPath(), home + "/data/nuvak/preferences.txt");
    EXPECT_TRUE(IsDirectory(GetDocumentsPath()));
    EXPECT_TRUE(IsDirectory(GetCachesPath()));
    EXPECT_TRUE(IsRegularFile(GetBundlePath() + "/tests"));
    std::filesystem::remove_all(home);
    unsetenv("XDG_CACHE_HOME"); // or the GL driver of later tests writes its cache there
}
