#include "Runtime/GfxDevice/GLExtensions.h"

#include "Platform/Window.h"

#include <string>
#include <type_traits>

bool FindWordInList(std::string_view list, std::string_view word) {
    if (word.empty() || word.find(' ') != std::string_view::npos) return false;
    for (size_t at = list.find(word); at != std::string_view::npos; at = list.find(word, at + 1)) {
        const size_t end = at + word.size();
        if ((at == 0 || list[at - 1] == ' ') && (end == list.size() || list[end] == ' ')) return true;
    }
    return false;
}

bool HasGLExtension(std::string_view name) {
    static std::string extensions;
    if (extensions.empty())
        if (const GLubyte* answer = glGetString(GL_EXTENSIONS)) extensions = reinterpret_cast<const char*>(answer);
    return FindWordInList(extensions, name);
}

void GLExtensionFunctions::Load() {
    const auto load = [](auto& function, const char* name) {
        function = reinterpret_cast<std::remove_reference_t<decltype(function)>>(GetGLFunction(name));
    };
    load(GenFramebuffers, "glGenFramebuffersOES");
    load(BindFramebuffer, "glBindFramebufferOES");
    load(DeleteFramebuffers, "glDeleteFramebuffersOES");
    load(FramebufferTexture2D, "glFramebufferTexture2DOES");
    load(FramebufferRenderbuffer, "glFramebufferRenderbufferOES");
    load(CheckFramebufferStatus, "glCheckFramebufferStatusOES");
    load(GenRenderbuffers, "glGenRenderbuffersOES");
    load(BindRenderbuffer, "glBindRenderbufferOES");
    load(DeleteRenderbuffers, "glDeleteRenderbuffersOES");
    load(RenderbufferStorage, "glRenderbufferStorageOES");
}
