// Small questions to the machine.
#pragma once

#include <string_view>

namespace Nuvak {

/// A number of the list of languages that scripts know, from 0 to 40; 40 is any other one.
int LanguageOfLocale(std::string_view locale);
/// That of the user, as it was at the first call.
int QuerySystemLanguage();

enum NetworkReachability { kNotReachable, kReachableThroughCarrier, kReachableThroughLocalNetwork };

/// How the machine would reach the internet; nothing is sent to find out.
NetworkReachability QueryNetworkReachability();

/// Whether the screen may go dark while nobody touches anything.
void SetIdleTimerEnabled(bool isEnabled);
bool IsIdleTimerEnabled();

/// The processors that this process may use.
int GetProcessorCount();

} // namespace Nuvak
