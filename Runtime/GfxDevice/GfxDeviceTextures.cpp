// The part of the device that fills textures, draws into them and reads back what was drawn.

#include "Runtime/GfxDevice/GL.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Images/CompressedImage.h"
#include "Runtime/Images/Image.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <atomic>
#include <bit>

namespace Nuvak {

namespace {

/// How GL takes pixels: the format is also the one in which it stores them.
struct GLPixelFormat {
    GLenum format, type;
};

GLPixelFormat GetGLPixelFormat(TextureFormat format) {
    switch (format) {
    case TextureFormat::Alpha8: return {GL_ALPHA, GL_UNSIGNED_BYTE};
    case TextureFormat::RGB24: return {GL_RGB, GL_UNSIGNED_BYTE};
    case TextureFormat::RGB565: return {GL_RGB, GL_UNSIGNED_SHORT_5_6_5};
    case TextureFormat::ARGB4444: return {GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4};
    default: return {GL_RGBA, GL_UNSIGNED_BYTE};
    }
}

/// The format of the pixels that GL gets for a texture that it can't take as it is.
TextureFormat GetUploadFormat(TextureFormat format) {
    switch (format) {
    case TextureFormat::Alpha8:
    case TextureFormat::RGB24:
    case TextureFormat::RGB565:
    case TextureFormat::ARGB4444: return format;
    case TextureFormat::Format8: return TextureFormat::RGB24;
    case TextureFormat::Format9: return TextureFormat::Alpha8;
    default: return TextureFormat::RGBA32;
    }
}

const char* GetCompressionName(TextureFormat format) {
    switch (format) {
    case TextureFormat::DXT1:
    case TextureFormat::DXT3:
    case TextureFormat::DXT5: return "DXT";
    case TextureFormat::ETC_RGB4: return "ETC";
    case TextureFormat::ATC_RGB4:
    case TextureFormat::ATC_RGBA8: return "ATC";
    case TextureFormat::PVRTC_RGB2:
    case TextureFormat::PVRTC_RGBA2:
    case TextureFormat::PVRTC_RGB4:
    case TextureFormat::PVRTC_RGBA4: return "PVRTC";
    default: return "This";
    }
}

/// Turns pixels of any format into those that GL takes. One buffer serves all levels of a texture, largest first.
class PixelConverter {
public:
    explicit PixelConverter(TextureFormat format) : m_From(format), m_To(GetUploadFormat(format)) {}

    GLPixelFormat GetGLFormat() const { return GetGLPixelFormat(m_To); }

    const void* Convert(std::span<const uint8_t> pixels, int width, int height) {
        if (m_From == m_To && m_From != TextureFormat::ARGB4444) return pixels.data();
        if (!m_Buffer.IsValid()) m_Buffer = Image(width, height, m_To);
        const ImageView converted(width, height, m_To, m_Buffer.pixels);
        if (IsCompressedTextureFormat(m_From)) {
            DecompressNativeTextureFormat(m_From, width, height, pixels, converted);
            return converted.pixels;
        }
        converted.BlitFrom(ImageView::ForReading(width, height, m_From, pixels.data()));
        if (m_To == TextureFormat::ARGB4444) MoveAlphaLast(converted);
        return converted.pixels;
    }

private:
    static void MoveAlphaLast(const ImageView& image) {
        auto* pixels = reinterpret_cast<uint16_t*>(image.pixels);
        for (uint16_t& pixel : std::span(pixels, static_cast<size_t>(image.width) * image.height))
            pixel = std::rotl(pixel, 4);
    }

    TextureFormat m_From, m_To;
    Image m_Buffer;
};

GLPixelFormat GetGLRenderFormat(RenderTextureFormat format) {
    switch (format) {
    case kRenderTextureRGB565: return {GL_RGB, GL_UNSIGNED_SHORT_5_6_5};
    case kRenderTextureARGB4444: return {GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4};
    case kRenderTextureARGB1555: return {GL_RGBA, GL_UNSIGNED_SHORT_5_5_5_1};
    default: return {GL_RGBA, GL_UNSIGNED_BYTE};
    }
}

bool IsRenderSizeSupported(int width, int height) {
    return gGraphicsCaps.hasRenderTextures &&
           (gGraphicsCaps.hasNonPowerOfTwoTextures ||
            (std::has_single_bit(static_cast<unsigned>(width)) && std::has_single_bit(static_cast<unsigned>(height))));
}

void SetTextureParam(GLenum name, GLenum value) { glTexParameteri(GL_TEXTURE_2D, name, static_cast<GLint>(value)); }

} // namespace

int GfxDevice::CreateTextureID() {
    static std::atomic<int> lastID = 0;
    return ++lastID;
}

void GfxDevice::UploadTexture2D(int textureID, std::span<const uint8_t> pixels, int width, int height,
                                TextureFormat format, int levelCount, int skippedLevels) {
    m_Textures.BindToChange(textureID);
    const GLenum compressedFormat = gGraphicsCaps.compressedFormats[static_cast<size_t>(format)];
    if (!compressedFormat && IsCompressedTextureFormat(format))
        ConsolePrintf("WARNING: %s texture format is not supported, decompressing texture\n",
                      GetCompressionName(format));
    PixelConverter converter(format);
    const GLPixelFormat glFormat = converter.GetGLFormat();
    int glLevel = 0;
    for (int level = 0; level < levelCount; ++level) {
        const int levelWidth = GetMipMapSide(width, level), levelHeight = GetMipMapSide(height, level);
        const bool isLast = level == levelCount - 1;
        const bool tooLarge = std::max(levelWidth, levelHeight) > gGraphicsCaps.maxTextureSize;
        const size_t byteSize = CalculateImageSize(levelWidth, levelHeight, format);
        const std::span<const uint8_t> levelPixels = pixels.first(byteSize);
        pixels = pixels.subspan(byteSize);
        if ((level < skippedLevels || tooLarge) && !isLast) continue;
        if (compressedFormat)
            glCompressedTexImage2D(GL_TEXTURE_2D, glLevel, compressedFormat, levelWidth, levelHeight, 0,
                                   static_cast<GLsizei>(byteSize), levelPixels.data());
        else
            glTexImage2D(GL_TEXTURE_2D, glLevel, static_cast<GLint>(glFormat.format), levelWidth, levelHeight, 0,
                         glFormat.format, glFormat.type, converter.Convert(levelPixels, levelWidth, levelHeight));
        ++glLevel;
    }
    SetTextureParam(GL_TEXTURE_MAX_LEVEL, glLevel - 1);
}

void GfxDevice::UploadTextureSubData2D(int textureID, std::span<const uint8_t> pixels, int level,
                                       const PixelRectangle& rect, TextureFormat format) {
    m_Textures.BindToChange(textureID);
    PixelConverter converter(format);
    const GLPixelFormat glFormat = converter.GetGLFormat();
    glTexSubImage2D(GL_TEXTURE_2D, level, rect.x, rect.y, rect.width, rect.height, glFormat.format, glFormat.type,
                    converter.Convert(pixels, rect.width, rect.height));
}

void GfxDevice::SetTextureParams(int textureID, TextureFilter filter, TextureWrap wrap, int anisotropy,
                                 bool hasMipMaps) {
    m_Textures.BindToChange(textureID);
    if (gGraphicsCaps.hasAnisotropicFiltering)
        SetTextureParam(GL_TEXTURE_MAX_ANISOTROPY_EXT, std::min(anisotropy, gGraphicsCaps.maxAnisotropy));
    const GLenum glWrap = wrap == kWrapRepeat ? GL_REPEAT : GL_CLAMP_TO_EDGE;
    SetTextureParam(GL_TEXTURE_WRAP_S, glWrap);
    SetTextureParam(GL_TEXTURE_WRAP_T, glWrap);

    constexpr GLenum kWithMipMaps[] = {GL_NEAREST_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_LINEAR};
    const GLenum withinLevel = filter == kFilterPoint ? GL_NEAREST : GL_LINEAR;
    SetTextureParam(GL_TEXTURE_MAG_FILTER, withinLevel);
    SetTextureParam(GL_TEXTURE_MIN_FILTER, hasMipMaps ? kWithMipMaps[filter] : withinLevel);
}

void GfxDevice::DeleteTexture(int textureID) {
    const auto name = static_cast<GLuint>(textureID);
    glDeleteTextures(1, &name);
    m_Textures.Forget(textureID);
}

bool GfxDevice::TextureExists(int textureID) { return glIsTexture(textureID); }

std::unique_ptr<RenderSurface> GfxDevice::CreateRenderColorSurface(int textureID, int width, int height,
                                                                   RenderTextureFormat format) {
    if (!IsRenderSizeSupported(width, height) || !gGraphicsCaps.renderTextureFormats[format]) return nullptr;
    m_Textures.BindToChange(textureID);
    const GLPixelFormat glFormat = GetGLRenderFormat(format);
    glTexImage2D(GL_TEXTURE_2D, 0, static_cast<GLint>(glFormat.format), width, height, 0, glFormat.format,
                 glFormat.type, nullptr);
    SetTextureParams(textureID, kFilterPoint, kWrapClamp, 1, false);

    const int byteSize = width * height * (format == kRenderTextureARGB32 ? 4 : 2);
    m_Stats.renderTextureBytes += byteSize;
    return std::make_unique<RenderSurface>(RenderSurface{textureID, 0, width, height, format, byteSize});
}

std::unique_ptr<RenderSurface> GfxDevice::CreateRenderDepthSurface(int width, int height, DepthBufferFormat format) {
    if (!IsRenderSizeSupported(width, height)) return nullptr;
    auto surface = std::make_unique<RenderSurface>(RenderSurface{.width = width, .height = height});
    if (format == kDepthBufferNone) return surface;

    const bool deep = format == kDepthBuffer24;
    glGenRenderbuffers(1, &surface->renderbuffer);
    glBindRenderbuffer(GL_RENDERBUFFER, surface->renderbuffer);
    glRenderbufferStorage(GL_RENDERBUFFER, deep ? GL_DEPTH_COMPONENT24 : GL_DEPTH_COMPONENT16, width, height);
    surface->byteSize = width * height * (deep ? 4 : 2);
    m_Stats.renderTextureBytes += surface->byteSize;
    return surface;
}

void GfxDevice::DestroyRenderSurface(std::unique_ptr<RenderSurface>& surface) {
    if (!surface) return;
    if (surface.get() == m_ColorTarget || surface.get() == m_DepthTarget) {
        ReportWarning("RenderTexture warning: Destroying active render texture. Switching to main context.");
        SetRenderTargets(nullptr, nullptr);
    }
    if (surface->textureID) DeleteTexture(surface->textureID);
    if (surface->renderbuffer) glDeleteRenderbuffers(1, &surface->renderbuffer);
    m_Stats.renderTextureBytes -= surface->byteSize;
    surface.reset();
}

bool GfxDevice::SetRenderTargets(const RenderSurface* color, const RenderSurface* depth) {
    if (color == m_ColorTarget && depth == m_DepthTarget) return false;
    m_ColorTarget = color;
    m_DepthTarget = depth;
    ++m_Stats.renderTargetChanges;

    if (!m_Framebuffer) glGenFramebuffers(1, &m_Framebuffer);
    glBindFramebuffer(GL_FRAMEBUFFER, m_Framebuffer);
    // What stays attached outlives its deletion, so the window leaves nothing.
    glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, color ? color->textureID : 0, 0);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_ATTACHMENT, GL_RENDERBUFFER, depth ? depth->renderbuffer : 0);
    if (!color) glBindFramebuffer(GL_FRAMEBUFFER, 0);
    return true;
}

RenderTextureFormat GfxDevice::GetCurrentColorFormat() const {
    return m_ColorTarget ? m_ColorTarget->format : kRenderTextureARGB32;
}

void GfxDevice::GrabIntoRenderTexture(const RenderSurface& color, const PixelRectangle& rect) {
    m_Textures.BindToChange(color.textureID);
    glCopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, rect.x, rect.y, rect.width, rect.height);
    ++m_Stats.renderTextureGrabs;
}

bool GfxDevice::ReadbackImage(const ImageView& image, const PixelRectangle& rect, int x, int y) {
    using enum TextureFormat;
    if (image.format != Alpha8 && image.format != RGB24 && image.format != RGBA32 && image.format != ARGB32)
        return false;
    const Image read(rect.width, rect.height, RGBA32);
    if (!read.IsValid()) return false;
    CaptureScreenshot(rect, read.pixels);
    image.ClipImage(x, y, rect.width, rect.height).BlitFrom(read);
    return true;
}

void GfxDevice::CaptureScreenshot(const PixelRectangle& rect, uint8_t* pixels) {
    glReadPixels(rect.x, rect.y, rect.width, rect.height, GL_RGBA, GL_UNSIGNED_BYTE, pixels);
}

} // namespace Nuvak
