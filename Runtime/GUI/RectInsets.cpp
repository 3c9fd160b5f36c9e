#include "Runtime/GUI/RectInsets.h"

#include "Runtime/Utilities/Text.h"

namespace Nuvak {

std::string RectInsets::ToString() const {
    return FormatString("RectInsets (l:%d r:%d t:%d b:%d)", left, right, top, bottom);
}

} // namespace Nuvak
