// The text that was last copied, here or in another program. It needs a window.
#pragma once

#include <string>

namespace Nuvak {

/// Empty when there is none.
std::string GetCopyBuffer();
void SetCopyBuffer(const std::string& text);

} // namespace Nuvak
