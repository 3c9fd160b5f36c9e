#include "Runtime/GUI/RectInsets.h"

#include "Runtime/Utilities/Text.h"

std::string RectInsets::ToString() const {
    return FormatString("RectInsets (l:%d r:%d t:%d b:%d)", left, right, top, bottom);
}
