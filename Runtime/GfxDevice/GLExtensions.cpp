#include "Runtime/GfxDevice/GLExtensions.h"

#include "Runtime/GfxDevice/GL.h"

#include <string>

namespace Nuvak {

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

} // namespace Nuvak
