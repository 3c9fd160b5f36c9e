#pragma once

namespace Nuvak {

/// Console text for what every run says, such as the name of the graphics card. A terminal doesn't show it, so that
/// players see only what is wrong; `player | less` does.
[[gnu::format(printf, 1, 2)]] void ConsoleTrace(const char* format, ...);

} // namespace Nuvak
