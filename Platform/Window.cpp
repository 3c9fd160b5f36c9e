#include "Platform/Window.h"

#include "Platform/Clock.h"
#include "Runtime/Utilities/LogReporter.h"

#include <SDL.h>

#include <cstdlib>
#include <cstring>
#include <utility>

namespace {

bool IsOffscreen() { return std::strcmp(SDL_GetCurrentVideoDriver(), "offscreen") == 0; }

/// SDL falls back to drawing offscreen when it finds no display, which would leave the user with no window and no word.
bool StartVideo() {
    SDL_SetHint(SDL_HINT_VIDEO_X11_FORCE_EGL, "1");
    SDL_SetHint(SDL_HINT_OPENGL_ES_DRIVER, "1");
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0"); // a finger is a finger, not also the mouse
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return false;
    SDL_StopTextInput();
    SDL_EnableScreenSaver();
    if (!IsOffscreen() || std::getenv("SDL_VIDEODRIVER")) return true;
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    SDL_SetError("there is no display (SDL_VIDEODRIVER=offscreen runs without one)");
    return false;
}

SDL_Window* CreateSDLWindow(const char* title, int width, int height, int samples) {
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 1);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 1);
    for (const SDL_GLattr bits : {SDL_GL_RED_SIZE, SDL_GL_GREEN_SIZE, SDL_GL_BLUE_SIZE, SDL_GL_ALPHA_SIZE})
        SDL_GL_SetAttribute(bits, 8);
    SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, 24);
    SDL_GL_SetAttribute(SDL_GL_MULTISAMPLEBUFFERS, samples > 1);
    SDL_GL_SetAttribute(SDL_GL_MULTISAMPLESAMPLES, samples > 1 ? samples : 0);
    SDL_Window* window = SDL_CreateWindow(title, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                                          SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE);
    return window || samples < 2 ? window : CreateSDLWindow(title, width, height, samples / 2);
}

} // namespace

std::unique_ptr<Window> Window::Open(const std::string& title, int width, int height, int samples) {
    if (!StartVideo()) {
        ReportMessage(std::string("Can't open a window: ") + SDL_GetError());
        return nullptr;
    }
    SDL_Window* window = CreateSDLWindow(title.c_str(), width, height, samples);
    SDL_GLContext context = window ? SDL_GL_CreateContext(window) : nullptr;
    if (!context) {
        ReportMessage(std::string("Can't open a window with OpenGL ES 1.1: ") + SDL_GetError());
        if (window) SDL_DestroyWindow(window);
        SDL_QuitSubSystem(SDL_INIT_VIDEO);
        return nullptr;
    }
    SDL_GL_SetSwapInterval(ClockIsDriven() ? 0 : 1);
    return std::unique_ptr<Window>(new Window(window, context));
}

Window::~Window() {
    SDL_GL_DeleteContext(m_Context);
    SDL_DestroyWindow(m_Window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::MakeCurrent() { SDL_GL_MakeCurrent(m_Window, m_Context); }

void Window::Present() { SDL_GL_SwapWindow(m_Window); }

int Window::GetWidth() const {
    int width = 0;
    SDL_GL_GetDrawableSize(m_Window, &width, nullptr);
    return width;
}

int Window::GetHeight() const {
    int height = 0;
    SDL_GL_GetDrawableSize(m_Window, nullptr, &height);
    return height;
}

void Window::Resize(int width, int height) {
    if (!IsOffscreen()) {
        SDL_SetWindowSize(m_Window, width, height);
        return;
    }
    // A surface without a display keeps its size for life, so the context moves to a new one.
    int samples = 0;
    SDL_GL_GetAttribute(SDL_GL_MULTISAMPLESAMPLES, &samples);
    SDL_Window* resized = CreateSDLWindow(SDL_GetWindowTitle(m_Window), width, height, samples);
    if (!resized) {
        ReportMessage(std::string("Can't resize the window: ") + SDL_GetError());
        return;
    }
    SDL_GL_MakeCurrent(resized, m_Context);
    SDL_DestroyWindow(std::exchange(m_Window, resized));
}

void* GetGLFunction(const char* name) { return SDL_GL_GetProcAddress(name); }
