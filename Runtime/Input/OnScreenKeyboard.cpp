#include "Runtime/Input/OnScreenKeyboard.h"

namespace Nuvak {

OnScreenKeyboard& GetOnScreenKeyboard() {
    static OnScreenKeyboard keyboard;
    return keyboard;
}

} // namespace Nuvak
