// The parts of GL that only extensions have. The GL library exports the core functions alone, so these are asked for by
// name when the device is made.
#pragma once

#include <GLES/gl.h>
#include <GLES/glext.h>

#include <string_view>

/// Whether `word` stands in a list of words with spaces between them.
bool FindWordInList(std::string_view list, std::string_view word);

/// Asks the driver once, as soon as it answers.
bool HasGLExtension(std::string_view name);

/// The functions without their suffix. Those of an extension that the driver lacks mustn't be called.
struct GLExtensionFunctions {
    PFNGLGENFRAMEBUFFERSOESPROC GenFramebuffers;
    PFNGLBINDFRAMEBUFFEROESPROC BindFramebuffer;
    PFNGLDELETEFRAMEBUFFERSOESPROC DeleteFramebuffers;
    PFNGLFRAMEBUFFERTEXTURE2DOESPROC FramebufferTexture2D;
    PFNGLFRAMEBUFFERRENDERBUFFEROESPROC FramebufferRenderbuffer;
    PFNGLCHECKFRAMEBUFFERSTATUSOESPROC CheckFramebufferStatus;
    PFNGLGENRENDERBUFFERSOESPROC GenRenderbuffers;
    PFNGLBINDRENDERBUFFEROESPROC BindRenderbuffer;
    PFNGLDELETERENDERBUFFERSOESPROC DeleteRenderbuffers;
    PFNGLRENDERBUFFERSTORAGEOESPROC RenderbufferStorage;

    void Load();
};

inline GLExtensionFunctions gGL = {};
