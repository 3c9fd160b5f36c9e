#include "Platform/ExternalURL.h"

#include "Runtime/Utilities/File.h"
#include "Tests/ReportedMessages.h"
#include "Tests/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <sys/wait.h>

#include <fstream>

TEST(ExternalURL, OnlyWebAddressesReachTheOpenerAndAsTheyAre) {
    const TemporaryFolder folder;
    const ReportedMessages reported;
    const std::string path = std::getenv("PATH"), address = "HTTPS://example.org/$(id);`id`?a=1&b='2'";
    setenv("PATH", folder.GetPath().c_str(), 1);
    EXPECT_FALSE(OpenExternalURL(address));
    EXPECT_THAT(reported.messages, testing::ElementsAre(testing::HasSubstr("can't be started")));

    std::ofstream(folder / "xdg-open") << "#!/bin/sh\nprintf '[%s]' \"$@\" >> " << folder / "opened";
    std::filesystem::permissions(folder / "xdg-open", std::filesystem::perms::owner_all);
    for (const char* refused :
         {"", "file:///etc/passwd", "--help", "/bin/sh", "httpx://a", "http://a b", "http://a\nb"})
        EXPECT_FALSE(OpenExternalURL(refused)) << refused;
    EXPECT_TRUE(OpenExternalURL(address));
    setenv("PATH", path.c_str(), 1);

    while (wait(nullptr) > 0) continue;
    std::string opened;
    ReadWholeFileToString(opened, folder / "opened");
    EXPECT_EQ(opened, "[" + address + "]");
}
