#include "Runtime/Input/OnScreenKeyboard.h"

OnScreenKeyboard& GetOnScreenKeyboard() {
    static OnScreenKeyboard keyboard;
    return keyboard;
}
