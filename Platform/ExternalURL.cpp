#include "Platform/ExternalURL.h"

#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"
#include "Runtime/Utilities/WebAddress.h"

#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstring>

namespace Nuvak {

namespace {

constexpr char kOpener[] = "xdg-open";

bool IsMailAddress(const std::string& address) {
    return ToLowerCopy(address).starts_with("mailto:") &&
           std::ranges::none_of(address, [](unsigned char letter) { return letter <= ' ' || letter == 0x7f; });
}

/// In a session of its own and without our files, since the browser outlives the game. Answers with an errno.
int StartOpener(const std::string& address, pid_t& process) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);
    posix_spawnattr_t attributes;
    posix_spawnattr_init(&attributes);
    posix_spawnattr_setflags(&attributes, POSIX_SPAWN_SETSID);

    const char* arguments[] = {kOpener, address.c_str(), nullptr};
    const int error = posix_spawnp(&process, kOpener, &files, &attributes, const_cast<char**>(arguments), environ);
    posix_spawnattr_destroy(&attributes);
    posix_spawn_file_actions_destroy(&files);
    return error;
}

} // namespace

bool OpenExternalURL(const std::string& address) {
    if (!IsWebAddress(address) && !IsMailAddress(address)) {
        ReportMessage("Only addresses with http, https or mailto are opened.", kLogWarning);
        return false;
    }
    static std::vector<pid_t> openers; // those that have ended are collected at the next call
    std::erase_if(openers, [](pid_t opener) { return waitpid(opener, nullptr, WNOHANG) != 0; });

    pid_t opener = 0;
    if (const int error = StartOpener(address, opener)) {
        ReportMessage(FormatString("%s can't be started: %s", kOpener, std::strerror(error)), kLogWarning);
        return false;
    }
    openers.push_back(opener);
    return true;
}

} // namespace Nuvak
