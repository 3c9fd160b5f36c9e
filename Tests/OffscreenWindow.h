#pragma once

#include "Platform/Window.h"

#include <cstdint>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// A window without a display, for tests that draw: `OffscreenWindow window(64, 64); window->Present();`. Its GL
/// context is current. Any test that opens a window in another way calls UseOffscreenDriver before, and
/// KeepDriverMapped once it is open.
class OffscreenWindow {
public:
    explicit OffscreenWindow(int width = 64, int height = 64);

    Window& operator*() const { return *m_Window; }
    Window* operator->() const { return m_Window.get(); }

private:
    std::unique_ptr<Window> m_Window;
};

void UseOffscreenDriver();

/// Keeps the GL driver in memory until the process ends. Else what it allocated for the whole process counts as leaked,
/// since nothing points to it any more once the last window has unloaded the driver.
void KeepDriverMapped();

/// The colour of one pixel of the current framebuffer as 0xRRGGBBAA, counted from the bottom left.
uint32_t ReadPixel(int x, int y);

} // namespace Tests
} // namespace Nuvak
