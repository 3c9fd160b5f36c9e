// The window and its context: OpenGL 2.1 in the compatibility profile, which every driver of today has. With
// SDL_VIDEODRIVER=offscreen there is no window to be seen, but drawing and reading back work the same. Call GL through
// Runtime/GfxDevice/GL.h; the window is framebuffer 0.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

struct SDL_Window;

namespace Nuvak {

/// How the device is held.
enum DeviceOrientation {
    kOrientationUnknown,
    kPortrait,
    kPortraitUpsideDown,
    kLandscapeLeft,
    kLandscapeRight,
    kFaceUp,
    kFaceDown,
};

class Window {
public:
    /// Opens a window and makes its context current, with the textures and buffers of the one before, if any. Null, and
    /// a report, when it can't. Several samples for a pixel smooth the edges, as far as the driver can.
    static std::unique_ptr<Window> Open(const std::string& title, int width, int height, int samples = 0);
    ~Window();
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;

    /// GL calls of this thread go to this window from now on.
    void MakeCurrent();

    /// Shows what was drawn. Its colours are undefined afterwards on a display, and kept without one.
    void Present();

    /// The size of the surface in pixels.
    int GetWidth() const;
    int GetHeight() const;

    /// Asks for another size. The desktop may give another one, or none.
    void Resize(int width, int height);
    /// Holds for the user and for Resize. A smaller window grows.
    void SetMinimumSize(int width, int height);
    /// Hides the pointer and keeps it where it is, so that the mouse can move without end. While the user is elsewhere,
    /// the pointer is his.
    void HoldPointer(bool isHeld);
    bool HoldsPointer() const { return m_HoldsPointer; }
    /// Bytes of red, green, blue and alpha, row by row from the lower left.
    void SetIcon(int width, int height, const uint8_t* pixels);

private:
    Window(SDL_Window* window, void* context) : m_Window(window), m_Context(context) {}

    SDL_Window* m_Window;
    void* m_Context;
    int m_MinimumWidth = 1;
    int m_MinimumHeight = 1;
    bool m_HoldsPointer = false;
    int m_HeldX = 0, m_HeldY = 0; // on the screen
};

} // namespace Nuvak
