#include "Platform/ExternalURL.h"

#include "Runtime/Utilities/File.h"
#include "Tests/ReportedMessages.h"
#include "Tests/TemporaryFolder.h"

#include <gmock/gmock.h>

#include <sys/wait.h>

#include <fstream>

TEST(ExternalURL, OnlyWebAndMailAddressesReachTheOpenerAndAsTheyAre) {
    const TemporaryFolder folder;
    const ReportedMessages reported;
    const std::string path = std::getenv("PATH"), address = "HTTPS://example.org/$(id);`id`?a=1&b='2'";
    const std::string mail = "mailto:ann@example.org";
    setenv("PATH", folder.GetPath().c_str(), 1);
    EXPECT_FALSE(OpenExternalURL(address));
    EXPECT_THAT(reported.messages, testing::ElementsAre(testing::HasSubstr("can't be started")));

    std::ofstream(folder / "xdg-open") << "#!/bin/sh\nprintf '[%s]' \"$@\" >> " << folder / "opened";
    std::filesystem::permissions(folder / "xdg-open", std::filesystem::perms::owner_all);
    for (const char* refused :
         {"", "file:///etc/passwd", "--help", "/bin/sh", "httpx://a", "http://a b", "http://a\nb", "mailto:a b"})
        EXPECT_FALSE(OpenExternalURL(refused)) << refused;
    for (const std::string& allowed : {address, mail}) {
        EXPECT_TRUE(OpenExternalURL(allowed));
        while (wait(nullptr) > 0) continue;
    }
    setenv("PATH", path.c_str(), 1);

    std::string opened;
    ReadWholeFileToString(opened, folder / "opened");
    EXPECT_EQ(opened, "[" + address + "][" + mail + "]");
}
