#include "Runtime/Utilities/LogReporter.h"

#include "Runtime/Utilities/Thread.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdarg>
#include <memory>
#include <mutex>
#include <unordered_map>

namespace Nuvak {

namespace {

struct InstalledCallback {
    LogCallback call;
    bool threaded;
};

// Shared, so that a thread that reports keeps the callback which another thread replaces meanwhile.
std::mutex callbackMutex;
std::shared_ptr<const InstalledCallback> installedCallback;
std::atomic<std::FILE*> consoleStream = nullptr;
std::atomic<ReportedObject (*)(int instanceID)> objectFinder = nullptr;

// A report made while the same thread is already reporting, from the callback for example, is dropped.
thread_local bool isReporting = false;

/// A source file's path below the source folder and without extension. Some lead there from the build folder.
std::string_view ShortPath(std::string_view file) {
    constexpr std::string_view kUp = "../";
    while (file.starts_with(kUp)) file.remove_prefix(kUp.size());
    return file.substr(0, file.rfind('.'));
}

/// Reports repeat names and answers from the network, which could drive the user's terminal.
bool IsTerminalCommand(unsigned char letter) {
    return (letter < ' ' && letter != '\n' && letter != '\t') || letter == 0x7f;
}

/// Remembers when a text was last to be printed.
class OngoingErrors {
public:
    /// Whether nobody has said so for a while.
    bool Begins(const std::string& text) {
        constexpr std::chrono::seconds kSilence(1);
        constexpr size_t kMostTexts = 10000;
        const auto now = std::chrono::steady_clock::now();
        std::scoped_lock lock(m_Mutex);
        if (m_LastTimes.size() > kMostTexts) m_LastTimes.clear();
        const auto [last, isNew] = m_LastTimes.try_emplace(std::hash<std::string>()(text), now);
        return isNew || now - std::exchange(last->second, now) > kSilence;
    }

private:
    std::mutex m_Mutex;
    std::unordered_map<size_t, std::chrono::steady_clock::time_point> m_LastTimes;
};

OngoingErrors& GetOngoingErrors() {
    static auto* errors = new OngoingErrors; // threads may report until the very end
    return *errors;
}

void PrintEntry(const LogEntry& entry) {
    std::string text(entry.message);
    if (entry.shortTrace) text.append("\n").append(entry.shortTrace);
    std::ranges::replace_if(text, IsTerminalCommand, '?');

    const bool severalLines = text.find('\n') != std::string::npos;
    text += severalLines ? " \n(" : " (";
    if (entry.errorNumber != 0) text += "Error: " + std::to_string(entry.errorNumber) + " ";
    text.append("Filename: ").append(entry.file).append(" Line: ").append(std::to_string(entry.line));
    text += severalLines ? ")\n\n" : ")\n";
    if (entry.isPrintedOnce && !GetOngoingErrors().Begins(text)) return;
    ConsolePrintf("%s", text.c_str());
}

} // namespace

LogType LogTypeFromMode(uint32_t mode) {
    if (mode & 0x20000) return LogTypeException;
    if (mode & 0x2951) return LogTypeError;
    if (mode & 0x2) return LogTypeAssert;
    if (mode & 0x1280) return LogTypeWarning;
    return LogTypeLog;
}

void SetReportedObjectFinder(ReportedObject (*find)(int instanceID)) { objectFinder = find; }

/// Remarks say all themselves.
static ReportedObject FindReportedObject(int instanceID, bool isRemark) {
    if (isRemark && instanceID == 0) return {};
    ReportedObject owner = ReportOwner::DescribeInnermost();
    if (instanceID == 0 || instanceID == owner.instanceID) return owner;
    const auto find = objectFinder.load();
    return find ? find(instanceID) : ReportedObject{instanceID};
}

void ReportMessage(std::string_view message, LogMode mode, int instanceID, std::source_location where) {
    const bool isRemark = LogTypeFromMode(mode) == LogTypeLog;
    const ReportedObject object = FindReportedObject(instanceID, isRemark);
    ReportMessageImpl({.message = message,
                       .shortTrace = object.name.c_str(),
                       .file = ShortPath(where.file_name()),
                       .line = static_cast<int>(where.line()),
                       .mode = mode,
                       .instanceID = object.instanceID,
                       .isPrintedOnce = !isRemark && mode != kLogScriptError && mode != kLogScriptWarning});
}

void ReportMessageImpl(const LogEntry& entry) {
    if (isReporting) return;
    isReporting = true;

    std::shared_ptr<const InstalledCallback> callback;
    {
        std::scoped_lock lock(callbackMutex);
        callback = installedCallback;
    }
    if (callback && (callback->threaded || CurrentThreadIsMainThread()))
        callback->call(entry.message, entry.stackTrace, LogTypeFromMode(entry.mode));

    PrintEntry(entry);
    isReporting = false;
}

void SetLogCallback(LogCallback callback, bool threaded) {
    auto installed = callback ? std::make_shared<const InstalledCallback>(std::move(callback), threaded) : nullptr;
    std::scoped_lock lock(callbackMutex);
    installedCallback = std::move(installed);
}

void SetConsoleOutputStream(std::FILE* stream) { consoleStream = stream; }

std::FILE* GetConsoleOutputStream() { return consoleStream; }

void ConsolePrintf(const char* format, ...) {
    std::FILE* stream = consoleStream;
    if (!stream) return;
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(stream, format, arguments);
    va_end(arguments);
    std::fflush(stream);
}

} // namespace Nuvak
