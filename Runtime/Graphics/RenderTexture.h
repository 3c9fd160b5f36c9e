#pragma once

#include "Runtime/BaseClasses/Checked.h"
#include "Runtime/Graphics/Texture.h"
#include "Runtime/Images/ImagePixels.h"

namespace Nuvak {

/// A texture that is drawn into. The device makes its surfaces on first use; until then its size and formats can
/// change.
///
/// `Content/Textures/Screen.yaml` with `RenderTexture: {m_Width: 128, m_Height: 128}` is a screen in the scene, when a
/// `Camera: {m_TargetTexture: Textures/Screen}` films for it and a material shows it as its `_MainTex`. A script takes
/// a picture of it, for a list of saved games or for a file:
///
///     co_yield WaitForEndOfFrame();
///     Texture2D* const picture = Texture2D::Create(128, 128, TextureFormat::RGB24, false);
///     RenderTexture::SetActive(Eye->GetTargetTexture());
///     picture->ReadPixels({0, 0, 128, 128}, 0, 0);
///     RenderTexture::SetActive(nullptr);
class RenderTexture : public Texture {
    DECLARE_CLASS(RenderTexture, Texture)
public:
    RenderTexture() { m_TextureSettings.m_WrapMode = kWrapClamp; }
    ~RenderTexture() override { Release(); }

    /// False, with a report, when the device can't.
    bool Create();
    bool IsCreated() const { return m_ColorSurface != nullptr; }
    /// Gives the surfaces back.
    void Release();
    static void ReleaseAll();

    /// Everything is drawn into this texture from now on, into the window for null or a texture that can't be made.
    /// False when that is so already.
    static bool SetActive(RenderTexture* texture);
    /// Null for the window.
    static Checked<RenderTexture> GetActive();
    /// All of that texture, or of the window.
    static PixelRectangle GetActiveRect();

    void SetWidth(int width);
    void SetHeight(int height);
    void SetColorFormat(RenderTextureFormat format);
    void SetDepthFormat(DepthBufferFormat format);
    void SetIsCubemap(bool isCubemap);
    bool GetIsCubemap() const { return m_IsCubemap; }
    RenderTextureFormat GetColorFormat() const { return m_ColorFormat; }
    DepthBufferFormat GetDepthFormat() const { return m_DepthFormat; }

    /// Copies a part of what was drawn to the lower left.
    void GrabPixels(PixelRectangle source);

    int GetDataWidth() const override { return m_Width; }
    int GetDataHeight() const override { return m_Height; }
    bool HasMipMap() const override { return false; } // the device has none for these
    bool ExtractImage(const ImageView&, int) const override { return false; }
    void ReloadToGfxDevice() override {}

    void Awake(AwakeMode mode) override;

protected:
    void ApplySettings() override;

private:
    static bool SetTarget(const RenderTexture* texture);
    bool CheckNotCreated(const char* message) const;

    int m_Width = 256;
    int m_Height = 256;
    RenderTextureFormat m_ColorFormat = kRenderTextureARGB32;
    DepthBufferFormat m_DepthFormat = kDepthBuffer24;
    bool m_IsCubemap = false;
    bool m_MipMap = false;
    std::unique_ptr<RenderSurface> m_ColorSurface, m_DepthSurface;
};

} // namespace Nuvak
