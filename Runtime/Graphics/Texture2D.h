#pragma once

#include "Runtime/Graphics/Texture.h"
#include "Runtime/Images/Image.h"
#include "Runtime/Images/ImagePixels.h"

#include <span>
#include <vector>

namespace Nuvak {

struct Rectf;

/// A picture, or several of one size, each with smaller levels when it has mip maps. A script paints one, shows it, and
/// keeps it as a file by Runtime/Images/ImageFile.h, which LoadImage takes back:
///
///     Texture2D* const sheet = Texture2D::Create(256, 256);
///     sheet->SetPixel(20, 30, {1, 0, 0, 1});
///     sheet->Apply();
///     GetComponent<Renderer>()->GetMaterial()->SetMainTex(sheet);
///     SaveImageToPNGFile(sheet->GetImageReference(), Application::GetPersistentDataPath() + "/Sheet.png");
///
/// It stays in memory until Destroy or the next level, also when nobody refers to it any more.
///
/// Scripts read and change the pixels in memory; those of a texture that isn't readable go once the device has them.
/// The device wants sides that are powers of two. It gets other pictures twice, which takes several times as long:
/// scaled to such a size for materials, and for the GUI in their own size, in the lower left part of a larger picture.
class Texture2D : public Texture {
    DECLARE_CLASS(Texture2D, Texture)
public:
    Texture2D() = default;
    ~Texture2D() override;

    /// Makes a texture as scripts do, for whom a size or format that there isn't is an error.
    static Texture2D* Create(int width, int height, TextureFormat format = TextureFormat::ARGB32, bool mipMap = true);

    /// Starts a new picture, black and transparent. When that can't be, it is reported and the old one stays.
    virtual bool InitTexture(int width, int height, TextureFormat format, bool mipMap, int imageCount = 1);
    /// Fills the smaller levels from the largest.
    void RebuildMipMap();
    /// Hands the pixels to the device.
    virtual void UploadTexture();
    void UpdateImageDataAndMipmaps();

    TextureFormat GetTextureFormat() const { return m_Picture.format; }
    int GetImageCount() const { return m_Picture.imageCount; }
    int CountMipmaps() const { return m_Picture.CountLevels(); }
    /// One level in memory. Invalid for compressed formats, and without pixels.
    ImageView GetImageReference(int imageIndex = 0, int level = 0);
    /// The bytes of one level, empty without pixels.
    std::span<uint8_t> GetLevelData(int imageIndex = 0, int level = 0);
    /// Decodes a level of the first image, with room for it at `pixels`.
    bool GetImageAsRGBA32(int level, uint8_t* pixels) const;

    bool IsReadable() const { return m_IsReadable; }
    void SetReadable(bool readable) { m_IsReadable = readable; }
    /// For pixels made at run time: the device keeps them as they are when the quality settings change.
    void SetSkipReload(bool skip) { m_SkipsReload = skip; }

    // For scripts. A texture that isn't readable throws ScriptException; what else can't be done is reported and
    // changes nothing. Pixels run row by row from the lower left.

    std::vector<ColorRGBAf> GetPixels() const;
    bool GetPixels(const PixelRectangle& rectangle, std::span<ColorRGBAf> colors, int level = 0,
                   int imageIndex = 0) const;
    bool SetPixels(std::span<const ColorRGBAf> colors);
    bool SetPixels(const PixelRectangle& rectangle, std::span<const ColorRGBAf> colors, int level = 0,
                   int imageIndex = 0);
    void SetPixel(int x, int y, const ColorRGBAf& color, int imageIndex = 0);
    /// Copies a part of the current render target to the place (x, y).
    void ReadPixels(const PixelRectangle& source, int x, int y, bool updateMipmaps = true);
    /// Shows what was changed.
    void Apply(bool updateMipmaps = true, bool makeNoLongerReadable = false);
    bool Resize(int width, int height) { return Resize(width, height, m_Picture.format, m_Picture.mipMap); }
    bool Resize(int width, int height, TextureFormat format, bool mipMap);
    /// Takes over a PNG or JPEG file. For a damaged or larger one, a texture without a picture gets a question mark.
    /// From anybody, a file of a few kilobytes can unpack to gigabytes, and the largest side takes a second.
    bool LoadImage(std::span<const uint8_t> file, int largestSide = 4096);

    /// Becomes an atlas of the textures, which shrink if a side of `maxSide` can't hold them. Each gets its place in
    /// texture coordinates, an empty one for null. It stays compressed when they all are DXT1 or DXT5 and keep their
    /// size. False, and nothing changes, when they can't be packed.
    bool PackTextures(int maxSide, std::span<Texture2D* const> textures, std::span<Rectf> rects, int padding = 0,
                      bool apply = true, bool makeNoLongerReadable = false);

    /// Uploads what another thread has loaded since the last call.
    static void UploadQueuedTextures();

    int GetDataWidth() const override { return m_Picture.width; }
    int GetDataHeight() const override { return m_Picture.height; }
    int GetGLWidth() const override;
    int GetGLHeight() const override;
    bool HasMipMap() const override { return m_Picture.mipMap; }
    bool ExtractImage(const ImageView& destination, int imageIndex = 0) const override;
    int GetTextureID() const override { return m_HasPaddedTexture ? m_PaddedTextureID : Super::GetTextureID(); }
    void ReloadToGfxDevice() override;

    void AwakeOnLoadingThread() override;
    void Awake(AwakeMode mode) override;
    void ResetToDefaults() override;
    void CopyReleasedData(const Object& original) override;

protected:
    void ApplySettings() override;

private:
    struct Picture {
        int width = 0, height = 0;
        TextureFormat format = TextureFormat::ARGB32;
        bool mipMap = false;
        int imageCount = 0;
        std::vector<uint8_t> pixels; ///< image after image, each with its levels

        int CountLevels() const { return mipMap ? CalculateMipMapCount(width, height) : 1; }
        size_t GetImageSize() const { return CalculateImageMipMapSize(width, height, format, CountLevels()); }
    };

    /// Returns the stored size of one image.
    template <class TransferFunction> int TransferFields(TransferFunction& transfer, Picture& picture);
    void RequireReadable() const;
    /// The texture whose file has the picture, or 0: what a script has painted or loaded is in none.
    int FindStoredPicture() const;
    /// Takes the picture from there once memory has given it back.
    bool ReadStoredPicture(int storedID);
    /// Whether scripts can get at this level.
    bool CheckHasPixelData(int imageIndex = 0, int level = 0) const;
    void ShowQuestionMark();
    /// Copies a level to the lower left of the view and fills the rest with its border, or scales it to the view.
    void CopyLevel(const ImageView& destination, int imageIndex, int level, bool scale) const;
    void UploadWithPowerOfTwoSides(int textureID, bool scale) const;

    Picture m_Picture;
    bool m_IsReadable = true;
    bool m_ReadAllowed = true;
    bool m_SkipsReload = false;
    bool m_IsUploaded = false;
    bool m_IsRepainted = false; // since it was read or copied
    int m_OriginalID = 0;       // of a copy: the stored texture that it came from
    bool m_HasPaddedTexture = false;
    int m_PaddedTextureID = GfxDevice::CreateTextureID();
};

} // namespace Nuvak
