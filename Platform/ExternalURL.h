#pragma once

#include <string>

namespace Nuvak {

/// Shows a web page or a new mail in the user's own program, and doesn't wait for it. Addresses come from strangers
/// too: only those of http, https and mailto are opened, and no shell sees them. False, with the reason in the log,
/// when nothing was started.
bool OpenExternalURL(const std::string& address);

} // namespace Nuvak
