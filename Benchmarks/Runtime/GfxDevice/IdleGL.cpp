// A GL library that does nothing. Loaded in front of the real one, it leaves only the engine's own time.

#include <GL/gl.h>

extern "C" const GLubyte* glGetString(GLenum) { return reinterpret_cast<const GLubyte*>("Idle"); }

extern "C" void glGetIntegerv(GLenum name, GLint* value) {
    if (name == GL_MAX_TEXTURE_UNITS) *value = 8;
}

extern "C" void glGenBuffers(GLsizei count, GLuint* names) {
    static GLuint lastName = 0;
    for (GLsizei i = 0; i < count; ++i) names[i] = ++lastName;
}

// All the others are one function with many names, which returns at once.
// clang-format off
asm(".text\n"
    ".irp name, "
    "glActiveTexture, glAlphaFunc, glBindBuffer, glBindTexture, glBlendFunc, glBufferData, glClear, "
    "glClearColor, glClearDepth, glClearStencil, glClientActiveTexture, glColor4f, glColorMask, glColorPointer, "
    "glCompressedTexImage2D, glCopyTexSubImage2D, glCullFace, glDeleteBuffers, glDeleteTextures, glDepthFunc, "
    "glDepthMask, glDisable, glDisableClientState, glDrawArrays, glDrawElements, glEnable, glEnableClientState, "
    "glFinish, glFogf, glFogfv, glFrontFace, glGenTextures, glHint, glIsTexture, glLightModelf, "
    "glLightModelfv, glLightf, glLightfv, glLoadMatrixf, glMaterialf, glMaterialfv, glMatrixMode, "
    "glNormalPointer, glPixelStorei, glPolygonOffset, glReadPixels, glScissor, glTexCoordPointer, glTexEnvf, "
    "glTexEnvfv, glTexEnvi, glTexImage2D, glTexParameteri, glTexSubImage2D, glVertexPointer, glViewport"
    "\n"
    ".globl \\name\n"
    ".type \\name, @function\n"
    "\\name:\n"
    ".endr\n"
    "ret\n");
