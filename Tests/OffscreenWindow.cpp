#include "Tests/OffscreenWindow.h"

#include "Runtime/GfxDevice/GL.h"

#include <dlfcn.h>
#include <link.h>

#include <cstdlib>
#include <stdexcept>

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
    const auto keep = [](dl_phdr_info* library, size_t, void*) {
        if (*library->dlpi_name) dlopen(library->dlpi_name, RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE);
        return 0;
    };
    dl_iterate_phdr(keep, nullptr);
}

uint32_t ReadPixel(int x, int y) {
    uint8_t rgba[4] = {};
    glReadPixels(x, y, 1, 1, GL_RGBA, GL_UNSIGNED_BYTE, rgba);
    return uint32_t(rgba[0]) << 24 | uint32_t(rgba[1]) << 16 | uint32_t(rgba[2]) << 8 | rgba[3];
}
