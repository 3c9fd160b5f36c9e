// A recording is one flat array of calls with their arguments, and copies of what these point to. Vertices in client
// memory are the exception: the engine writes every batch to the same place, so a replay has to put them back there.

#include "Benchmarks/Runtime/GfxDevice/RecordingGL.h"

#include "Runtime/GfxDevice/GL.h"

#include <algorithm>
#include <cstring>
#include <memory_resource>
#include <vector>

namespace {

class Recorder final : public GLRecorder {
public:
    void Record(const std::function<void()>& frame) override {
        m_Calls.clear();
        m_IsRecording = true;
        frame();
        m_IsRecording = false;
    }

    void Replay() const override {
        for (const Call& call : m_Calls) call.send(call.closure);
    }

    std::map<std::string_view, int> CountCalls() const override {
        std::map<std::string_view, int> counts;
        for (const Call& call : m_Calls)
            if (call.name) ++counts[call.name];
        return counts;
    }

    template <auto kFunction> void PassOn(const char* name, auto... arguments) {
        static const auto real = reinterpret_cast<decltype(kFunction)>(dlsym(RTLD_NEXT, name));
        if (m_IsRecording) Note(name, [=] { real(arguments...); });
        real(arguments...);
    }

    /// The same values at a place where they stay.
    template <class T> const T* Keep(const T* values, size_t count) {
        if (!m_IsRecording) return values;
        return static_cast<const T*>(std::memcpy(m_Copies.allocate(count * sizeof(T)), values, count * sizeof(T)));
    }

    /// The position comes first in a vertex, and all other arrays lie between the positions.
    void SetVertices(const void* positions, size_t stride) {
        m_ClientVertices = boundBuffer == 0 ? static_cast<std::byte*>(const_cast<void*>(positions)) : nullptr;
        m_Stride = stride;
    }

    /// Before a draw.
    void KeepClientVertices(auto countVertices) {
        if (!m_IsRecording || !m_ClientVertices) return;
        const size_t size = static_cast<size_t>(countVertices()) * m_Stride;
        Note(nullptr,
             [size, to = m_ClientVertices, from = Keep(m_ClientVertices, size)] { std::memcpy(to, from, size); });
    }

    GLuint boundBuffer = 0;

private:
    struct Call {
        const char* name;
        void (*send)(const void* closure);
        alignas(void*) std::byte closure[24];
    };

    template <class Closure> void Note(const char* name, Closure closure) {
        static_assert(sizeof(Closure) <= sizeof(Call::closure) && std::is_trivially_copyable_v<Closure>);
        m_Calls.push_back({name, [](const void* noted) { (*static_cast<const Closure*>(noted))(); }, {}});
        new (m_Calls.back().closure) Closure(closure);
    }

    bool m_IsRecording = false;
    std::vector<Call> m_Calls;
    std::pmr::monotonic_buffer_resource m_Copies;
    std::byte* m_ClientVertices = nullptr;
    size_t m_Stride = 0;
};

Recorder recorder;

} // namespace

extern "C" GLRecorder* GetGLRecorder() { return &recorder; }

#define PASS_ON(function, ...) recorder.PassOn<function>(#function, __VA_ARGS__)

void glBindBuffer(GLenum target, GLuint buffer) {
    recorder.boundBuffer = buffer;
    PASS_ON(glBindBuffer, target, buffer);
}

void glVertexPointer(GLint size, GLenum type, GLsizei stride, const void* pointer) {
    recorder.SetVertices(pointer, static_cast<size_t>(stride));
    PASS_ON(glVertexPointer, size, type, stride, pointer);
}

void glDrawArrays(GLenum mode, GLint first, GLsizei count) {
    recorder.KeepClientVertices([&] { return first + count; });
    PASS_ON(glDrawArrays, mode, first, count);
}

void glDrawElements(GLenum mode, GLsizei count, GLenum type, const void* pointer) {
    const auto* indices = recorder.Keep(static_cast<const GLushort*>(pointer), static_cast<size_t>(count));
    recorder.KeepClientVertices([&] { return *std::max_element(indices, indices + count) + 1; });
    PASS_ON(glDrawElements, mode, count, type, indices);
}

// clang-format off
void glFogfv(GLenum a, const GLfloat* b) { PASS_ON(glFogfv, a, recorder.Keep(b, 4)); }
void glLightfv(GLenum a, GLenum b, const GLfloat* c) { PASS_ON(glLightfv, a, b, recorder.Keep(c, 4)); }
void glLightModelfv(GLenum a, const GLfloat* b) { PASS_ON(glLightModelfv, a, recorder.Keep(b, 4)); }
void glLoadMatrixf(const GLfloat* a) { PASS_ON(glLoadMatrixf, recorder.Keep(a, 16)); }
void glMaterialfv(GLenum a, GLenum b, const GLfloat* c) { PASS_ON(glMaterialfv, a, b, recorder.Keep(c, 4)); }
void glTexEnvfv(GLenum a, GLenum b, const GLfloat* c) { PASS_ON(glTexEnvfv, a, b, recorder.Keep(c, 4)); }

void glActiveTexture(GLenum a) { PASS_ON(glActiveTexture, a); }
void glAlphaFunc(GLenum a, GLfloat b) { PASS_ON(glAlphaFunc, a, b); }
void glBindTexture(GLenum a, GLuint b) { PASS_ON(glBindTexture, a, b); }
void glBlendFunc(GLenum a, GLenum b) { PASS_ON(glBlendFunc, a, b); }
void glClear(GLbitfield a) { PASS_ON(glClear, a); }
void glClearColor(GLfloat a, GLfloat b, GLfloat c, GLfloat d) { PASS_ON(glClearColor, a, b, c, d); }
void glClearDepth(GLdouble a) { PASS_ON(glClearDepth, a); }
void glClearStencil(GLint a) { PASS_ON(glClearStencil, a); }
void glClientActiveTexture(GLenum a) { PASS_ON(glClientActiveTexture, a); }
void glColor4f(GLfloat a, GLfloat b, GLfloat c, GLfloat d) { PASS_ON(glColor4f, a, b, c, d); }
void glColorMask(GLboolean a, GLboolean b, GLboolean c, GLboolean d) { PASS_ON(glColorMask, a, b, c, d); }
void glColorPointer(GLint a, GLenum b, GLsizei c, const void* d) { PASS_ON(glColorPointer, a, b, c, d); }
void glCullFace(GLenum a) { PASS_ON(glCullFace, a); }
void glDepthFunc(GLenum a) { PASS_ON(glDepthFunc, a); }
void glDepthMask(GLboolean a) { PASS_ON(glDepthMask, a); }
void glDisable(GLenum a) { PASS_ON(glDisable, a); }
void glDisableClientState(GLenum a) { PASS_ON(glDisableClientState, a); }
void glEnable(GLenum a) { PASS_ON(glEnable, a); }
void glEnableClientState(GLenum a) { PASS_ON(glEnableClientState, a); }
void glFogf(GLenum a, GLfloat b) { PASS_ON(glFogf, a, b); }
void glFrontFace(GLenum a) { PASS_ON(glFrontFace, a); }
void glLightf(GLenum a, GLenum b, GLfloat c) { PASS_ON(glLightf, a, b, c); }
void glMaterialf(GLenum a, GLenum b, GLfloat c) { PASS_ON(glMaterialf, a, b, c); }
void glMatrixMode(GLenum a) { PASS_ON(glMatrixMode, a); }
void glNormalPointer(GLenum a, GLsizei b, const void* c) { PASS_ON(glNormalPointer, a, b, c); }
void glPolygonOffset(GLfloat a, GLfloat b) { PASS_ON(glPolygonOffset, a, b); }
void glScissor(GLint a, GLint b, GLsizei c, GLsizei d) { PASS_ON(glScissor, a, b, c, d); }
void glTexCoordPointer(GLint a, GLenum b, GLsizei c, const void* d) { PASS_ON(glTexCoordPointer, a, b, c, d); }
void glTexEnvf(GLenum a, GLenum b, GLfloat c) { PASS_ON(glTexEnvf, a, b, c); }
void glTexEnvi(GLenum a, GLenum b, GLint c) { PASS_ON(glTexEnvi, a, b, c); }
void glViewport(GLint a, GLint b, GLsizei c, GLsizei d) { PASS_ON(glViewport, a, b, c, d); }
