#pragma once

#include <string>

/// Shows a web page in the user's browser, and doesn't wait for it. Addresses come from strangers too: only those of
/// http and https are opened, and no shell sees them. False, with the reason in the log, when nothing was started.
bool OpenExternalURL(const std::string& address);
