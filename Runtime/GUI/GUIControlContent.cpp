#include "Runtime/GUI/GUIControlContent.h"

#include "Runtime/GUI/GUIUtility.h"

namespace Nuvak {

int GUIControlContent::GetHashCode() const { return static_cast<int>(37u * static_cast<uint32_t>(ControlHint(text))); }

} // namespace Nuvak
