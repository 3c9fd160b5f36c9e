#include "Runtime/Input/OnScreenKeyboard.h"

#include "Runtime/Utilities/PerPlayer.h"

namespace Nuvak {

OnScreenKeyboard& GetOnScreenKeyboard() {
    static PerPlayer<OnScreenKeyboard> keyboard;
    return *keyboard;
}

} // namespace Nuvak
