#include "Runtime/Graphics/RenderTexture.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <bit>

namespace Nuvak {

static RenderTexture* s_Active = nullptr;

static bool ArePowersOfTwo(int width, int height) {
    return std::has_single_bit(static_cast<unsigned>(width)) && std::has_single_bit(static_cast<unsigned>(height));
}

static bool HoldsDepth(RenderTextureFormat format) {
    constexpr int kOtherDepthFormat = 3;
    return format == kRenderTextureDepth || format == kOtherDepthFormat;
}

/// Drivers allow sizes that take gigabytes, and a file may ask for any. Nothing needs much more than the screen has.
static int GetLargestSide() {
    constexpr int kAlwaysAllowed = 4096;
    const ScreenManager& screen = GetScreenManager();
    return std::min(gGraphicsCaps.maxRenderTextureSize,
                    std::max({kAlwaysAllowed, screen.GetWindowWidth(), screen.GetWindowHeight()}));
}

void RenderTexture::Awake(AwakeMode mode) {
    Super::Awake(mode);
    m_Width = std::max(m_Width, 1);
    m_Height = std::max(m_Height, 1);
    if (m_IsCubemap) m_Height = m_Width;
    SetDimension(m_IsCubemap ? kTextureDimensionCube : kTextureDimension2D);
    if (HoldsDepth(m_ColorFormat)) m_MipMap = false;
    if (HoldsDepth(m_ColorFormat) || !ArePowersOfTwo(m_Width, m_Height)) m_TextureSettings.m_WrapMode = kWrapClamp;
    ApplySettings();
}

bool RenderTexture::Create() {
    Release();
    const auto fail = [&](const char* reason) {
        ReportMessage(reason, kLogError, GetInstanceID());
        return false;
    };
    if (m_Width < 1 || m_Height < 1) return fail("RenderTexture.Create failed: width & height must be larger than 0");
    if (m_IsCubemap && (m_Width != m_Height || !ArePowersOfTwo(m_Width, m_Height)))
        return fail("RenderTexture.Create failed: cube maps must be power of two and width must match height");

    const int maxSize = GetLargestSide();
    if (std::max(m_Width, m_Height) > maxSize) {
        if (!ArePowersOfTwo(m_Width, m_Height))
            return fail("RenderTexture.Create failed: requested size is too large.");
        if (maxSize < 4) return fail("RenderTexture.Create failed: maxRenderTextureSize is too small");
        while (std::max(m_Width, m_Height) > maxSize) {
            m_Width = std::max(m_Width / 2, 4);
            m_Height = std::max(m_Height / 2, 4);
        }
    }

    SetColorFormat(m_ColorFormat); // a file may leave the choice to the device
    const bool isKnownFormat = m_ColorFormat >= 0 && m_ColorFormat < kRenderTextureFormatCount;
    if (!isKnownFormat || !gGraphicsCaps.renderTextureFormats[m_ColorFormat])
        return fail("RenderTexture.Create failed: format unsupported.");

    GfxDevice& device = GetGfxDevice();
    if (!m_IsCubemap) {
        m_ColorSurface = device.CreateRenderColorSurface(GetTextureID(), m_Width, m_Height, m_ColorFormat);
        m_DepthSurface = device.CreateRenderDepthSurface(m_Width, m_Height, m_DepthFormat);
    }
    if (!m_ColorSurface) return fail("RenderTexture.Create failed");
    ApplySettings();

    // A camera that clears nothing, as for painting, would find a depth from the driver that hides all it draws.
    SetTarget(this);
    device.Clear(kClearAllBuffers, {0, 0, 0, 0});
    SetTarget(s_Active);
    return true;
}

void RenderTexture::Release() {
    if (s_Active == this) {
        ReportMessage("Releasing render texture that is set to be RenderTexture.active!", kLogError, GetInstanceID());
        s_Active = nullptr;
    }
    if (!IsCreated()) return;
    GetGfxDevice().DestroyRenderSurface(m_ColorSurface);
    GetGfxDevice().DestroyRenderSurface(m_DepthSurface);
}

void RenderTexture::ReleaseAll() {
    SetActive(nullptr);
    for (RenderTexture* texture : FindAllObjects<RenderTexture>()) texture->Release();
}

bool RenderTexture::SetTarget(const RenderTexture* texture) {
    return GetGfxDevice().SetRenderTargets(texture ? texture->m_ColorSurface.get() : nullptr,
                                           texture ? texture->m_DepthSurface.get() : nullptr);
}

bool RenderTexture::SetActive(RenderTexture* texture) {
    if (texture && !texture->IsCreated() && !texture->Create()) texture = nullptr;
    if (!SetTarget(texture)) return false;
    s_Active = texture;
    GetGfxDevice().SetViewport(GetActiveRect());
    return true;
}

Checked<RenderTexture> RenderTexture::GetActive() { return s_Active; }

PixelRectangle RenderTexture::GetActiveRect() {
    if (s_Active) return {0, 0, s_Active->m_Width, s_Active->m_Height};
    return {0, 0, GetScreenManager().GetWindowWidth(), GetScreenManager().GetWindowHeight()};
}

bool RenderTexture::CheckNotCreated(const char* message) const {
    if (!IsCreated()) return true;
    ReportMessage(message, kLogError, GetInstanceID());
    return false;
}

void RenderTexture::SetWidth(int width) {
    if (CheckNotCreated("Resizing of render texture that is loaded not supported!")) m_Width = width;
}

void RenderTexture::SetHeight(int height) {
    if (CheckNotCreated("Resizing of render texture that is loaded not supported!")) m_Height = height;
}

void RenderTexture::SetColorFormat(RenderTextureFormat format) {
    if (!CheckNotCreated("Changing format of render texture that is loaded not supported!")) return;
    m_ColorFormat = format == kRenderTextureDefault ? GetGfxDevice().GetCurrentColorFormat() : format;
    ApplySettings();
}

void RenderTexture::SetDepthFormat(DepthBufferFormat format) {
    if (CheckNotCreated("Setting depth of render texture that is loaded not supported!")) m_DepthFormat = format;
}

void RenderTexture::SetIsCubemap(bool isCubemap) {
    if (!CheckNotCreated("Setting cubemap mode of render texture that is loaded not supported!")) return;
    m_IsCubemap = isCubemap;
    SetDimension(isCubemap ? kTextureDimensionCube : kTextureDimension2D);
}

void RenderTexture::GrabPixels(PixelRectangle source) {
    if (!IsCreated() && !Create()) return;
    source.width = std::min(source.width + std::min(source.x, 0), m_Width);
    source.height = std::min(source.height + std::min(source.y, 0), m_Height);
    source.x = std::max(source.x, 0);
    source.y = std::max(source.y, 0);
    if (source.width > 0 && source.height > 0) GetGfxDevice().GrabIntoRenderTexture(*m_ColorSurface, source);
}

void RenderTexture::ApplySettings() {
    if (HoldsDepth(m_ColorFormat)) m_TextureSettings.m_Aniso = 0;
    Super::ApplySettings();
    if (IsCreated()) m_TextureSettings.Apply(GetTextureID(), HasMipMap());
}

template <class TransferFunction> void RenderTexture::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Width, "m_Width");
    transfer.Transfer(m_Height, "m_Height");
    transfer.Transfer(m_DepthFormat, "m_DepthFormat");
    transfer.Transfer(m_ColorFormat, "m_ColorFormat");
    transfer.Transfer(m_IsCubemap, "m_IsCubemap");
    transfer.Transfer(m_MipMap, "m_MipMap");
    transfer.Align();
    transfer.Transfer(m_TextureSettings, "m_TextureSettings");
}

IMPLEMENT_CLASS(RenderTexture)

} // namespace Nuvak
