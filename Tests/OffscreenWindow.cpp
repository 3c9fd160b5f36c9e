#include "Tests/OffscreenWindow.h"

#include "Runtime/GfxDevice/GL.h"

#include <dlfcn.h>
#include <link.h>

#include <cstdlib>
#include <stdexcept>
#include <string>
#include <vector>

namespace Nuvak {
inline namespace Tests {

void UseOffscreenDriver() {
    setenv("SDL_VIDEODRIVER", "offscreen", true);
    setenv("SDL_NO_SIGNAL_HANDLERS", "1", true); // or a test that hangs can't be interrupted
    // Tests run side by side, and the thread sanitiser can't see how the software renderer's threads take turns.
    setenv("LP_NUM_THREADS", "0", true);
}

OffscreenWindow::OffscreenWindow(int width, int height) {
    UseOffscreenDriver();
    m_Window = Window::Open("Test", width, height);
    if (!m_Window) throw std::runtime_error("No offscreen window");
    KeepDriverMapped();
}

void KeepDriverMapped() {
    // The list is locked while it is visited, and a thread that looks for sound loads libraries too.
    std::vector<std::string> libraries;
    const auto note = [](dl_phdr_info* library, size_t, void* names) {
        if (*library->dlpi_name) static_cast<std::vector<std::string>*>(names)->emplace_back(library->dlpi_name);
        return 0;
    };
    dl_iterate_phdr(note, &libraries);
    for (const std::string& library : libraries) dlopen(library.c_str(), RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
}

uint32_t ReadPixel(int x, int y) {
    uint8_t rgba[4] = {};
    glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
    return uint32_t(rgba[0]) << 24 | uint32_t(rgba[1]) << 16 | uint32_t(rgba[2]) << 8 | rgba[3];
}

} // namespace Tests
} // namespace Nuvak
