// A GL library that passes every call on to the real one, and can note the calls of a frame to send them again.
#pragma once

#include <dlfcn.h>

#include <functional>
#include <map>
#include <string_view>

class GLRecorder {
public:
    /// Null unless the library is loaded.
    static GLRecorder* Find() {
        const auto get = reinterpret_cast<GLRecorder* (*)()>(dlsym(RTLD_DEFAULT, "GetGLRecorder"));
        return get ? get() : nullptr;
    }

    /// Notes the calls that set state and draw, but none that make, fill or delete buffers and textures.
    virtual void Record(const std::function<void()>& frame) = 0;
    /// Sends them straight to the real library.
    virtual void Replay() const = 0;
    /// By the names of the functions.
    virtual std::map<std::string_view, int> CountCalls() const = 0;

protected:
    ~GLRecorder() = default;
};
