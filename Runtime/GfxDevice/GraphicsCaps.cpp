#include "Runtime/GfxDevice/GraphicsCaps.h"

#include "Runtime/GfxDevice/GL.h"
#include "Runtime/GfxDevice/GLExtensions.h"
#include "Runtime/Images/TextureFormat.h"
#include "Runtime/Utilities/ConsoleTrace.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

namespace Nuvak {

namespace {

std::string GetGLString(GLenum name, const char* otherwise) {
    const GLubyte* text = glGetString(name);
    return text ? reinterpret_cast<const char*>(text) : otherwise;
}

int GetGLInteger(GLenum name, int otherwise) {
    glGetIntegerv(name, &otherwise);
    return otherwise;
}

constexpr std::pair<TextureFormat, GLenum> kCompressedFormats[] = {
    {TextureFormat::DXT1, GL_COMPRESSED_RGB_S3TC_DXT1_EXT},
    {TextureFormat::DXT3, GL_COMPRESSED_RGBA_S3TC_DXT3_EXT},
    {TextureFormat::DXT5, GL_COMPRESSED_RGBA_S3TC_DXT5_EXT},
};

/// Some drivers name extensions for formats that they then refuse, so only a texture tells.
bool TakesCompressedFormat(TextureFormat format, GLenum glFormat) {
    constexpr int kSide = 16;
    const std::vector<uint8_t> pixels(CalculateImageSize(kSide, kSide, format));
    GLuint texture = 0;
    glGenTextures(1, &texture);
    glBindTexture(GL_TEXTURE_2D, texture);
    glGetError();
    glCompressedTexImage2D(GL_TEXTURE_2D, 0, glFormat, kSide, kSide, 0, static_cast<GLsizei>(pixels.size()),
                           pixels.data());
    const bool taken = glGetError() == GL_NO_ERROR;
    glDeleteTextures(1, &texture);
    return taken;
}

/// Tries out which formats the driver draws into, on a target of 8 x 8 pixels.
class RenderTextureProbe {
public:
    RenderTextureProbe() {
        glGenFramebuffers(1, &m_Framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, m_Framebuffer);
        glGenRenderbuffers(1, &m_Depth);
        glBindRenderbuffer(GL_RENDERBUFFER, m_Depth);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH_COMPONENT16, 8, 8);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, m_Depth);
    }
    ~RenderTextureProbe() {
        glBindFramebuffer(GL_FRAMEBUFFER, 0);
        glDeleteFramebuffers(1, &m_Framebuffer);
        glDeleteRenderbuffers(1, &m_Depth);
    }
    RenderTextureProbe(const RenderTextureProbe&) = delete;
    RenderTextureProbe& operator=(const RenderTextureProbe&) = delete;

    bool CanDrawInto(GLenum format, GLenum type) const {
        GLuint texture = 0;
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
        glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(format), 8, 8, 0, format, type, nullptr);
        glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, texture, 0);
        const bool complete = glCheckFramebufferStatus(GL_FRAMEBUFFER) == GL_FRAMEBUFFER_COMPLETE;
        glDeleteTextures(1, &texture);
        return complete;
    }

private:
    GLuint m_Framebuffer = 0;
    GLuint m_Depth = 0;
};

} // namespace

void GraphicsCaps::Init() {
    const std::string renderer = GetGLString(GL_RENDERER, "OpenGLES");
    ConsoleTrace("Renderer: %s\n", renderer.c_str());
    ConsoleTrace("Vendor:   %s\n", GetGLString(GL_VENDOR, "POWERVR").c_str());
    ConsoleTrace("Version:  %s\n", GetGLString(GL_VERSION, "MBXlite").c_str());
    ConsoleTrace("%s\n", GetGLString(GL_EXTENSIONS, "glGetString(GL_EXTENSIONS) - failure").c_str());

    maxTextureUnits = std::clamp(GetGLInteger(GL_MAX_TEXTURE_UNITS, 2), 1, kMaxTextureUnits);
    maxTextureSize = GetGLInteger(GL_MAX_TEXTURE_SIZE, 1024);
    hasAnisotropicFiltering = HasGLExtension("GL_EXT_texture_filter_anisotropic");
    maxAnisotropy = hasAnisotropicFiltering ? GetGLInteger(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, 1) : 1;
    isPowerVR = renderer.find("PowerVR") != std::string::npos;

    compressedFormats = {};
    for (const auto& [format, glFormat] : kCompressedFormats)
        if (TakesCompressedFormat(format, glFormat)) compressedFormats[static_cast<size_t>(format)] = glFormat;

    hasNonPowerOfTwoTextures = HasGLExtension("GL_ARB_texture_non_power_of_two");
    hasRenderTextures = HasGLExtension("GL_ARB_framebuffer_object");
    renderTextureFormats = {};
    if (!hasRenderTextures) return;
    maxRenderTextureSize = GetGLInteger(GL_MAX_RENDERBUFFER_SIZE, 1024);
    const RenderTextureProbe probe;
    renderTextureFormats[kRenderTextureARGB32] = true;
    renderTextureFormats[kRenderTextureRGB565] = probe.CanDrawInto(GL_RGB, GL_UNSIGNED_SHORT_5_6_5);
    renderTextureFormats[kRenderTextureARGB4444] = probe.CanDrawInto(GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4);
    renderTextureFormats[kRenderTextureARGB1555] = probe.CanDrawInto(GL_RGBA, GL_UNSIGNED_SHORT_5_5_5_1);
}

} // namespace Nuvak
