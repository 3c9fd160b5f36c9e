// The extended attribute by which backup programs know a file that needn't be kept.
#pragma once

namespace Nuvak {

/// Sets it: 0, or -1 when that fails.
int AddAppleAttribute(const char* path);
/// Its value, which is 1 once it is set; -1 without it.
int HasModifiedAttribute(const char* path);

} // namespace Nuvak
