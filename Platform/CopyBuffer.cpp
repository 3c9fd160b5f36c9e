#include "Platform/CopyBuffer.h"

#include <SDL.h>

#include <memory>

namespace Nuvak {

std::string GetCopyBuffer() {
    const std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), &SDL_free);
    return text ? text.get() : "";
}

void SetCopyBuffer(const std::string& text) { SDL_SetClipboardText(text.c_str()); }

} // namespace Nuvak
