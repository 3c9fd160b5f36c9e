// Every error, warning and log line of the engine passes through ReportMessage: to the log callback of scripts, when
// one is installed, and to the console. Reporting never throws and never ends the process. Any thread may report.
#pragma once

#include <cstdint>
#include <cstdio>
#include <functional>
#include <source_location>
#include <string>
#include <string_view>
#include <utility>

namespace Nuvak {

/// What kind of message a report is. The values are bit sets: see LogTypeFromMode.
enum LogMode : uint32_t {
    kLogError = 0x1,
    kLogAssert = 0x2,
    kLogMessage = 0x4,
    kLogWarning = 0x200,
    kLogFatal = 0x8011,
    kLogException = 0x20104,
    // In a script's own words: these are printed each time.
    kLogScriptError = 0x100,
    kLogScriptWarning = 0x1000,
};

/// The class of a message as scripts see it.
enum LogType { LogTypeError = 0, LogTypeAssert = 1, LogTypeWarning = 2, LogTypeLog = 3, LogTypeException = 4 };

LogType LogTypeFromMode(uint32_t mode);

/// An object as the log calls it, such as "Car/Front wheel:WheelCollider".
struct ReportedObject {
    int instanceID = 0;
    std::string name = {};
};

/// Whom something is done for on this thread, while this lives: errors and warnings that name no object are its own.
/// Any type will do that has a `ReportedObject DescribeForReport(const Source*)`, which only a report calls. The source
/// must live as long.
class ReportOwner {
public:
    template <class Source> explicit ReportOwner(const Source* source)
        : m_Source(source),
          m_Describe([](const void* it) { return DescribeForReport(static_cast<const Source*>(it)); }),
          m_Outer(std::exchange(s_Innermost, this)) {}
    ~ReportOwner() { s_Innermost = m_Outer; }
    ReportOwner(const ReportOwner&) = delete;
    ReportOwner& operator=(const ReportOwner&) = delete;

    static ReportedObject DescribeInnermost() {
        return s_Innermost ? s_Innermost->m_Describe(s_Innermost->m_Source) : ReportedObject();
    }

private:
    static inline thread_local const ReportOwner* s_Innermost = nullptr;
    const void* m_Source;
    ReportedObject (*m_Describe)(const void*);
    const ReportOwner* m_Outer;
};

/// How the log finds the objects that reports name by their instance IDs.
void SetReportedObjectFinder(ReportedObject (*find)(int instanceID));

/// Reports a message from the place of the call. `instanceID` names the object that it concerns, 0 for none. An error
/// that comes again and again is printed when it begins.
void ReportMessage(std::string_view message, LogMode mode = kLogError, int instanceID = 0,
                   std::source_location where = std::source_location::current());

inline void ReportWarning(std::string_view message, int instanceID = 0,
                          std::source_location where = std::source_location::current()) {
    ReportMessage(message, kLogWarning, instanceID, where);
}

/// A full report, for callers that know a place other than their own: `shortTrace` null leaves it out of the text, and
/// a `line` of -1 says that the origin has none.
struct LogEntry {
    std::string_view message = {};
    std::string_view stackTrace = {};
    const char* shortTrace = nullptr;
    int errorNumber = 0;
    std::string_view file = {};
    int line = -1;
    uint32_t mode = kLogError;
    int instanceID = 0;
    bool isPrintedOnce = false; ///< while it goes on
};
void ReportMessageImpl(const LogEntry& entry);

using LogCallback = std::function<void(std::string_view message, std::string_view stackTrace, LogType type)>;

/// Installs the callback that scripts listen with, or removes it. Unless `threaded`, it only hears the main thread.
void SetLogCallback(LogCallback callback, bool threaded = false);

/// Where console text goes. Null, the value at start, drops it: a program opens its console when it is ready to talk.
void SetConsoleOutputStream(std::FILE* stream);
std::FILE* GetConsoleOutputStream();

/// Console text without the decoration of a report.
[[gnu::format(printf, 1, 2)]] void ConsolePrintf(const char* format, ...);

} // namespace Nuvak
