#include "Runtime/Utilities/LogReporter.h"

#include "Runtime/Utilities/Thread.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <memory>
#include <mutex>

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

void PrintEntry(const LogEntry& entry) {
    std::string text(entry.message);
    if (entry.shortTrace) text.append("\n").append(entry.shortTrace);
    std::ranges::replace_if(text, IsTerminalCommand, '?');

    const bool severalLines = text.find('\n') != std::string::npos;
    text += severalLines ? " \n(" : " (";
    if (entry.errorNumber != 0) text += "Error: " + std::to_string(entry.errorNumber) + " ";
    text.append("Filename: ").append(entry.file).append(" Line: ").append(std::to_string(entry.line));
    text += severalLines ? ")\n\n" : ")\n";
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

void ReportMessage(std::string_view message, LogMode mode, int instanceID, std::source_location where) {
    ReportMessageImpl({.message = message,
                       .shortTrace = "",
                       .file = ShortPath(where.file_name()),
                       .line = static_cast<int>(where.line()),
                       .mode = mode,
                       .instanceID = instanceID});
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
