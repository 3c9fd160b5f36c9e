#include "Platform/SystemServices.h"

#include "Runtime/Utilities/Text.h"

#include <SDL.h>
#include <sched.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>

namespace Nuvak {

namespace {

constexpr int kUnknownLanguage = 40;

struct Language {
    std::string_view code;
    int number;
};

constexpr Language kLanguages[] = {
    {"af", 0},  {"ar", 1},  {"eu", 2},  {"be", 3},  {"bg", 4},  {"ca", 5},  {"zh", 6},  {"cs", 7},  {"da", 8},
    {"nl", 9},  {"en", 10}, {"et", 11}, {"fo", 12}, {"fi", 13}, {"fr", 14}, {"de", 15}, {"el", 16}, {"he", 17},
    {"iw", 17}, {"hu", 18}, {"is", 19}, {"id", 20}, {"in", 20}, {"it", 21}, {"ja", 22}, {"ko", 23}, {"lv", 24},
    {"lt", 25}, {"no", 26}, {"nb", 26}, {"nn", 26}, {"pl", 27}, {"pt", 28}, {"ro", 29}, {"ru", 30}, {"sr", 31},
    {"hr", 31}, {"sk", 32}, {"sl", 33}, {"es", 34}, {"sv", 35}, {"th", 36}, {"tr", 37}, {"uk", 38}, {"vi", 39},
};

std::string UserLocale() {
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (const char* locale = std::getenv(variable); locale && *locale) return locale;
    return {};
}

/// The network interface that leads everywhere else, by the kernel's routing tables. Empty when there is none.
std::string DefaultNetworkInterface() {
    char name[16] = {};
    std::string line;
    for (std::ifstream routes("/proc/net/route"); std::getline(routes, line);) {
        unsigned destination, mask;
        if (std::sscanf(line.c_str(), "%15s %x %*x %*x %*u %*u %*u %x", name, &destination, &mask) == 3 &&
            destination == 0 && mask == 0)
            return name;
    }
    for (std::ifstream routes("/proc/net/ipv6_route"); std::getline(routes, line);) {
        unsigned prefixLength;
        if (std::sscanf(line.c_str(), "%*s %x %*s %*x %*s %*x %*x %*x %*x %15s", &prefixLength, name) == 2 &&
            prefixLength == 0 && std::string_view(name) != "lo")
            return name;
    }
    return {};
}

} // namespace

int LanguageOfLocale(std::string_view locale) {
    const std::string_view code = locale.substr(0, locale.find_first_of("_.@"));
    const auto isSame = [&](const Language& language) { return CompareNoCase(language.code, code) == 0; };
    const auto found = std::ranges::find_if(kLanguages, isSame);
    return found != std::end(kLanguages) ? found->number : kUnknownLanguage;
}

int QuerySystemLanguage() {
    static const int language = LanguageOfLocale(UserLocale());
    return language;
}

NetworkReachability QueryNetworkReachability() {
    const std::string name = DefaultNetworkInterface();
    if (name.empty()) return kNotReachable;
    const bool isModem = name.starts_with("ww") || name.starts_with("ppp");
    return isModem ? kReachableThroughCarrier : kReachableThroughLocalNetwork;
}

void SetIdleTimerEnabled(bool isEnabled) {
    if (isEnabled)
        SDL_EnableScreenSaver();
    else
        SDL_DisableScreenSaver();
}

bool IsIdleTimerEnabled() { return SDL_IsScreenSaverEnabled(); }

int GetProcessorCount() {
    cpu_set_t processors;
    if (sched_getaffinity(0, sizeof(processors), &processors) != 0) return 1;
    return CPU_COUNT(&processors);
}

} // namespace Nuvak
