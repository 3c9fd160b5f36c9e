// Also runs under the thread sanitiser.

#include "Runtime/Utilities/LogReporter.h"

#include "Runtime/Utilities/ConsoleTrace.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <thread>

#include <fcntl.h>
#include <unistd.h>

using namespace Nuvak;

namespace {

struct Crate {};
ReportedObject DescribeForReport(const Crate*) { return {4, "Shed/Crate:BoxCollider"}; }

/// Catches console text in a temporary file.
class LogReporterTest : public testing::Test {
protected:
    LogReporterTest() { SetConsoleOutputStream(m_Console); }
    ~LogReporterTest() override {
        SetLogCallback(nullptr);
        SetConsoleOutputStream(stdout);
        std::fclose(m_Console);
    }

    std::string ConsoleText() {
        std::string text(static_cast<size_t>(std::ftell(m_Console)), '\0');
        std::rewind(m_Console);
        EXPECT_EQ(std::fread(text.data(), 1, text.size(), m_Console), text.size());
        return text;
    }

private:
    std::FILE* m_Console = std::tmpfile();
};

} // namespace

TEST_F(LogReporterTest, ModeDecidesTheTypeThatScriptsSee) {
    struct Case {
        uint32_t mode;
        LogType type;
    };
    for (const auto& [mode, type] :
         {Case{kLogException, LogTypeException}, Case{kLogFatal, LogTypeError}, Case{kLogWarning, LogTypeWarning},
          Case{kLogAssert, LogTypeAssert}, Case{kLogMessage, LogTypeLog}, Case{0, LogTypeLog}, Case{0x10, LogTypeError},
          Case{0x1000, LogTypeWarning}, Case{0x400, LogTypeLog}})
        EXPECT_EQ(LogTypeFromMode(mode), type) << std::hex << mode;
}

TEST_F(LogReporterTest, ConsoleLinesNameTheirPlace) {
    ReportMessageImpl({.message = "broken", .errorNumber = 7, .file = "Game/Bike", .line = 12});
    ReportMessageImpl({.message = "broken", .file = "Game/Bike"});
    ReportMessageImpl({.message = "broken", .shortTrace = "in Ride", .file = "Game/Bike", .line = 3});
    ReportMessageImpl({.message = "Grüße\x1b[2J", .file = "Game/Bike"});
    EXPECT_EQ(ConsoleText(), "broken (Error: 7 Filename: Game/Bike Line: 12)\n"
                             "broken (Filename: Game/Bike Line: -1)\n"
                             "broken\nin Ride \n(Filename: Game/Bike Line: 3)\n\n"
                             "Grüße?[2J (Filename: Game/Bike Line: -1)\n");
}

TEST_F(LogReporterTest, ReportsNameTheFileThatMadeThem) {
    ReportMessage("here", kLogMessage);
    EXPECT_THAT(ConsoleText(),
                testing::StartsWith("here\n \n(Filename: Tests/Runtime/Utilities/LogReporterTest Line: "));
}

TEST_F(LogReporterTest, ErrorsNameWhomTheyAreAboutAndAreToldWhenTheyBegin) {
    const Crate crate;
    const ReportOwner owner(&crate);
    for (int frame = 0; frame < 3; ++frame) {
        ReportMessage("No size");
        ReportMessage("Script says so", kLogScriptError);
    }
    ReportMessage("A remark", kLogMessage);
    std::string text = ConsoleText();
    const auto count = [&](std::string_view part) {
        int found = 0;
        for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++found;
        return found;
    };
    EXPECT_EQ(count("No size\nShed/Crate:BoxCollider \n(Filename: "), 1);
    EXPECT_EQ(count("Script says so\nShed/Crate:BoxCollider \n"), 3);
    EXPECT_EQ(count("A remark\n \n"), 1);
}

TEST_F(LogReporterTest, ATerminalShowsNoTraces) {
    ConsoleTrace("%d extensions\n", 3);
    EXPECT_EQ(ConsoleText(), "3 extensions\n");

    const int user = posix_openpt(O_RDWR | O_NOCTTY);
    if (user < 0) GTEST_SKIP() << "This machine has no terminals.";
    ASSERT_TRUE(grantpt(user) == 0 && unlockpt(user) == 0);
    std::FILE* const terminal = std::fopen(ptsname(user), "w");
    ASSERT_TRUE(terminal);
    SetConsoleOutputStream(terminal);
    ConsoleTrace("%d extensions\n", 3);
    ConsolePrintf("No sound\n");
    char seen[64] = {};
    EXPECT_GT(read(user, seen, sizeof(seen) - 1), 0);
    EXPECT_STREQ(seen, "No sound\r\n");
    std::fclose(terminal);
    close(user);
}

TEST_F(LogReporterTest, CallbackHearsItsThreadsAndNotItself) {
    int calls = 0;
    const auto countAndReportAgain = [&](std::string_view, std::string_view, LogType) {
        ++calls;
        ReportMessage("again");
    };
    SetLogCallback(countAndReportAgain);
    ReportMessage("main thread");
    std::thread([] { ReportMessage("other thread"); }).join();
    EXPECT_EQ(calls, 1);

    SetLogCallback(countAndReportAgain, true);
    std::thread([] { ReportMessage("other thread"); }).join();
    EXPECT_EQ(calls, 2);
}
