#include "Runtime/Graphics/Texture2D.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/BaseClasses/ScriptException.h"
#include "Runtime/Images/CompressedImage.h"
#include "Runtime/Images/ImageFile.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <bit>
#include <mutex>
#include <numeric>

namespace Nuvak {

namespace {

struct UploadQueue {
    std::mutex mutex;
    std::vector<Texture2D*> textures;
};

UploadQueue& GetUploadQueue() {
    static auto* queue = new UploadQueue; // outlives every texture
    return *queue;
}

int NextPowerOfTwo(int side) { return static_cast<int>(std::bit_ceil(static_cast<unsigned>(side))); }

/// What keeps a texture from having this size and format, or null.
const char* FindError(int width, int height, TextureFormat format) {
    if (width < 0 || width > kMaxImageSide || height < 0 || height > kMaxImageSide)
        return "Texture has out of range widht / height";
    return IsValidTextureFormat(format) ? nullptr : "TextureFormat is invalid!";
}

/// The bytes of a level in a constant or changeable picture.
template <class Picture> auto LevelOf(Picture& picture, int imageIndex, int level) {
    const std::span pixels(picture.pixels);
    if (pixels.empty()) return pixels;
    const auto& [width, height, format, mipMap, imageCount, data] = picture;
    return pixels.subspan(imageIndex * picture.GetImageSize() + CalculateImageMipMapSize(width, height, format, level),
                          CalculateImageSize(GetMipMapSide(width, level), GetMipMapSide(height, level), format));
}

} // namespace

Texture2D::~Texture2D() {
    {
        std::scoped_lock lock(GetUploadQueue().mutex);
        std::erase(GetUploadQueue().textures, this);
    }
    if (m_IsUploaded) GetGfxDevice().DeleteTexture(Super::GetTextureID());
    if (m_HasPaddedTexture) GetGfxDevice().DeleteTexture(m_PaddedTextureID);
}

Texture2D* Texture2D::Create(int width, int height, TextureFormat format, bool mipMap) {
    auto* texture = CreateObject<Texture2D>();
    if (!texture->InitTexture(width, height, format, mipMap)) {
        DeleteObject(texture);
        throw ScriptException("Failed to create texture because of invalid parameters.");
    }
    texture->Awake(kAwakeInstantiated);
    return texture;
}

bool Texture2D::InitTexture(int width, int height, TextureFormat format, bool mipMap, int imageCount) {
    if (const char* error = FindError(width, height, format)) {
        ReportMessage(error, kLogError, GetInstanceID());
        return false;
    }
    m_Picture = {width, height, format, mipMap, imageCount, {}};
    m_Picture.pixels.resize(m_Picture.GetImageSize() * imageCount);
    m_IsRepainted = true;
    return true;
}

int Texture2D::GetGLWidth() const { return NextPowerOfTwo(m_Picture.width); }
int Texture2D::GetGLHeight() const { return NextPowerOfTwo(m_Picture.height); }

std::span<uint8_t> Texture2D::GetLevelData(int imageIndex, int level) { return LevelOf(m_Picture, imageIndex, level); }

ImageView Texture2D::GetImageReference(int imageIndex, int level) {
    return ImageView(GetMipMapSide(m_Picture.width, level), GetMipMapSide(m_Picture.height, level), m_Picture.format,
                     GetLevelData(imageIndex, level).data());
}

void Texture2D::CopyLevel(const ImageView& destination, int imageIndex, int level, bool scale) const {
    const std::span<const uint8_t> data = LevelOf(m_Picture, imageIndex, level);
    const int width = GetMipMapSide(m_Picture.width, level), height = GetMipMapSide(m_Picture.height, level);
    ImageView source = ImageView::ForReading(width, height, m_Picture.format, data.data());
    Image decoded;
    if (IsCompressedTextureFormat(m_Picture.format)) {
        decoded = Image(width, height, TextureFormat::RGBA32);
        DecompressNativeTextureFormat(m_Picture.format, width, height, data, decoded);
        source = decoded;
    }
    destination.BlitFrom(source, scale ? BlitMode::ScaleFiltered : BlitMode::Convert);
    if (!scale) destination.PadImageBorder(width, height);
}

bool Texture2D::ExtractImage(const ImageView& destination, int imageIndex) const {
    if (m_Picture.pixels.empty()) {
        ReportMessage("Texture is not accessible.", kLogError, GetInstanceID());
        return false;
    }
    // The level that is nearest in size, and not smaller.
    const auto countHalvings = [](int from, int to) {
        return std::countr_zero(static_cast<unsigned>(NextPowerOfTwo(from))) -
               std::countr_zero(static_cast<unsigned>(NextPowerOfTwo(to)));
    };
    const int halvings = std::max(countHalvings(m_Picture.width, destination.width),
                                  countHalvings(m_Picture.height, destination.height));
    CopyLevel(destination, imageIndex, std::clamp(halvings, 0, CountMipmaps() - 1), true);
    return true;
}

bool Texture2D::GetImageAsRGBA32(int level, uint8_t* pixels) const {
    if (m_Picture.pixels.empty() || level < 0 || level >= CountMipmaps()) return false;
    CopyLevel(ImageView(GetMipMapSide(m_Picture.width, level), GetMipMapSide(m_Picture.height, level),
                        TextureFormat::RGBA32, pixels),
              0, level, false);
    return true;
}

void Texture2D::RebuildMipMap() {
    if (m_Picture.pixels.empty() || !m_Picture.mipMap) return;
    if (IsCompressedTextureFormat(m_Picture.format)) {
        ReportMessage("Rebuilding mipmaps of compressed textures is not supported", kLogError, GetInstanceID());
        return;
    }
    for (int i = 0; i < m_Picture.imageCount; ++i)
        CreateMipMap(GetLevelData(i).data(), m_Picture.width, m_Picture.height, m_Picture.format);
}

void Texture2D::UpdateImageDataAndMipmaps() {
    RebuildMipMap();
    UploadTexture();
}

void Texture2D::UploadTexture() {
    if (m_Picture.pixels.empty()) {
        ReportMessage("No Texture memory available to upload", kLogError, GetInstanceID());
        return;
    }
    GfxDevice& device = GetGfxDevice();
    const int textureID = Super::GetTextureID();
    const bool hadPaddedTexture = m_HasPaddedTexture;
    m_HasPaddedTexture = m_Picture.width != GetGLWidth() || m_Picture.height != GetGLHeight();
    if (m_HasPaddedTexture) {
        UploadWithPowerOfTwoSides(textureID, true);
        UploadWithPowerOfTwoSides(m_PaddedTextureID, false);
    } else {
        device.UploadTexture2D(textureID, m_Picture.pixels, m_Picture.width, m_Picture.height, m_Picture.format,
                               CountMipmaps(), GetMipSkipLevel());
        if (hadPaddedTexture) device.DeleteTexture(m_PaddedTextureID);
    }
    m_IsUploaded = true;
    ApplySettings();
    if (!m_IsReadable) m_Picture.pixels = std::vector<uint8_t>(); // gives the memory back too
}

void Texture2D::UploadWithPowerOfTwoSides(int textureID, bool scale) const {
    const TextureFormat format = IsCompressedTextureFormat(m_Picture.format) ? TextureFormat::RGBA32 : m_Picture.format;
    const int width = GetGLWidth(), height = GetGLHeight();
    const int levelCount = m_Picture.mipMap ? CalculateMipMapCount(width, height) : 1;
    std::vector<uint8_t> pixels(CalculateImageMipMapSize(width, height, format, levelCount));
    for (int level = 0; level < levelCount; ++level)
        CopyLevel(ImageView(GetMipMapSide(width, level), GetMipMapSide(height, level), format,
                            &pixels[CalculateImageMipMapSize(width, height, format, level)]),
                  0, std::min(level, CountMipmaps() - 1), scale);
    GetGfxDevice().UploadTexture2D(textureID, pixels, width, height, format, levelCount, GetMipSkipLevel());
}

void Texture2D::ApplySettings() {
    Super::ApplySettings();
    if (m_IsUploaded) m_TextureSettings.Apply(Super::GetTextureID(), HasMipMap());
    if (m_HasPaddedTexture) m_TextureSettings.Apply(m_PaddedTextureID, HasMipMap());
}

void Texture2D::AwakeOnLoadingThread() {
    CheckConsistency(); // the upload comes before the main thread's own check
    std::scoped_lock lock(GetUploadQueue().mutex);
    GetUploadQueue().textures.push_back(this);
}

void Texture2D::UploadQueuedTextures() {
    std::unique_lock lock(GetUploadQueue().mutex);
    const std::vector<Texture2D*> textures = std::exchange(GetUploadQueue().textures, {});
    // Behind a large upload the loading thread waits with its next texture, or they would pile up.
    constexpr size_t kLargeUpload = 524288;
    const size_t bytes =
        std::transform_reduce(textures.begin(), textures.end(), size_t(0), std::plus(),
                              [](const Texture2D* texture) { return texture->m_Picture.pixels.size(); });
    if (bytes <= kLargeUpload) lock.unlock();
    for (Texture2D* texture : textures)
        if (!texture->m_IsUploaded && !texture->m_Picture.pixels.empty()) texture->UploadTexture();
}

void Texture2D::Awake(AwakeMode mode) {
    Super::Awake(mode);
    const bool isNew = mode == kAwakeCreated || mode == kAwakeInstantiated;
    if (isNew && m_Picture.pixels.empty()) return;
    if (mode == kAwakeLoadedOnThread && m_IsUploaded) return;
    UploadTexture();
}

void Texture2D::ResetToDefaults() {
    Super::ResetToDefaults();
    m_TextureSettings = {};
}

int Texture2D::FindStoredPicture() const {
    if (m_IsRepainted) return 0;
    return m_OriginalID == 0 && IsPersistent() ? GetInstanceID() : m_OriginalID;
}

bool Texture2D::ReadStoredPicture(int storedID) {
    const std::unique_ptr<Object> stored(ProduceObject(GetClassID(), 0));
    if (!GetPersistentManager()->ReadStoredFields(storedID, *stored)) return false;
    m_Picture = std::move(static_cast<Texture2D&>(*stored).m_Picture);
    return true;
}

void Texture2D::CopyReleasedData(const Object& original) {
    const auto& texture = static_cast<const Texture2D&>(original);
    m_OriginalID = texture.FindStoredPicture();
    if (!m_Picture.pixels.empty() || !texture.m_IsUploaded) return;
    if (m_OriginalID != 0)
        ReadStoredPicture(m_OriginalID);
    else
        ReportMessage(
            "The copy of the texture '" + std::string(texture.GetName()) +
                "' is empty, since only the graphics device has its picture. Copy it before Apply or LoadImage "
                "gives the pixels away, or keep it readable.",
            kLogError, texture.GetInstanceID());
}

void Texture2D::RequireReadable() const {
    if (m_IsReadable) return;
    throw ScriptException("Texture '" + std::string(GetName()) +
                          "' is not readable, the texture memory can not be accessed from scripts. You can make the "
                          "texture readable in the Texture Import Settings. Here that is 'Texture2D: "
                          "{m_IsReadable: true}' in a .yaml file of the picture's name, beside it.");
}

bool Texture2D::CheckHasPixelData(int imageIndex, int level) const {
    RequireReadable();
    std::string error;
    if (m_Picture.pixels.empty())
        error = "Texture '" + std::string(GetName()) + "' has no data";
    else if (imageIndex < 0 || imageIndex >= m_Picture.imageCount)
        error =
            FormatString("SetPixel called on an undefined image (valid values are 0 - %d", m_Picture.imageCount - 1);
    else if (level < 0 || level >= CountMipmaps())
        error = "Invalid mip level";
    if (!error.empty()) ReportMessage(error, kLogError, GetInstanceID());
    return error.empty();
}

std::vector<ColorRGBAf> Texture2D::GetPixels() const {
    if (!CheckHasPixelData()) return {}; // without pixels, a file can claim any size
    std::vector<ColorRGBAf> colors(static_cast<size_t>(m_Picture.width) * m_Picture.height);
    if (!GetPixels({0, 0, m_Picture.width, m_Picture.height}, colors)) colors.clear();
    return colors;
}

bool Texture2D::GetPixels(const PixelRectangle& rectangle, std::span<ColorRGBAf> colors, int level,
                          int imageIndex) const {
    if (rectangle.width == 0 || rectangle.height == 0) return true;
    if (!CheckHasPixelData(imageIndex, level)) return false;
    return GetImagePixelBlock(LevelOf(m_Picture, imageIndex, level), GetMipMapSide(m_Picture.width, level),
                              GetMipMapSide(m_Picture.height, level), m_Picture.format, rectangle, colors);
}

bool Texture2D::SetPixels(std::span<const ColorRGBAf> colors) {
    return SetPixels({0, 0, m_Picture.width, m_Picture.height}, colors);
}

bool Texture2D::SetPixels(const PixelRectangle& rectangle, std::span<const ColorRGBAf> colors, int level,
                          int imageIndex) {
    if (rectangle.width == 0 || rectangle.height == 0) return true;
    if (!CheckHasPixelData(imageIndex, level)) return false;
    return SetImagePixelBlock(GetImageReference(imageIndex, level), rectangle, colors);
}

void Texture2D::SetPixel(int x, int y, const ColorRGBAf& color, int imageIndex) {
    if (!CheckHasPixelData(imageIndex)) return;
    SetImagePixel(GetImageReference(imageIndex), x, y, m_TextureSettings.m_WrapMode == kWrapRepeat, color);
}

void Texture2D::ReadPixels(const PixelRectangle& source, int x, int y, bool updateMipmaps) {
    if (!CheckHasPixelData()) return;
    if (m_Picture.format != TextureFormat::ARGB32 && m_Picture.format != TextureFormat::RGB24) {
        ReportMessage("Unsupported image format - the texture needs to be ARGB32 or RGB24", kLogError, GetInstanceID());
        return;
    }

    // What lies outside of the target or of the texture is left out.
    PixelRectangle clipped = source;
    const auto clip = [](int& from, int& size, int& to, int limit) {
        size += std::min(from, 0);
        from = std::max(from, 0);
        const int outside = std::max(-to, 0);
        from += outside;
        size = std::min(size - outside, limit - (to + outside));
        to += outside;
    };
    clip(clipped.x, clipped.width, x, m_Picture.width);
    clip(clipped.y, clipped.height, y, m_Picture.height);
    if (clipped.width <= 0 || clipped.height <= 0) return;

    GetGfxDevice().ReadbackImage(GetImageReference(), clipped, x, y);
    if (updateMipmaps) RebuildMipMap();
}

void Texture2D::Apply(bool updateMipmaps, bool makeNoLongerReadable) {
    RequireReadable();
    if (makeNoLongerReadable) {
        m_IsReadable = false;
        m_SkipsReload = true;
        m_IsRepainted = true;
    }
    if (updateMipmaps && !IsCompressedTextureFormat(m_Picture.format)) RebuildMipMap();
    UploadTexture();
}

bool Texture2D::Resize(int width, int height, TextureFormat format, bool mipMap) {
    RequireReadable();
    if (!IsCompressedTextureFormat(format)) return InitTexture(width, height, format, mipMap);
    ReportMessage("Can't resize to a compressed texture format", kLogError, GetInstanceID());
    return false;
}

bool Texture2D::LoadImage(std::span<const uint8_t> file, int largestSide) {
    Picture decoded;
    const auto allocate = [&](int width, int height, TextureFormat format) {
        if (std::max(width, height) > largestSide) return ImageView();
        decoded = {width, height, format, m_Picture.mipMap, 1, {}};
        decoded.pixels.resize(decoded.GetImageSize());
        return ImageView(width, height, format, decoded.pixels.data());
    };
    if (!DecodeImageFile(file, allocate)) {
        if (m_Picture.width == 0) ShowQuestionMark();
        return false;
    }
    m_Picture = std::move(decoded);
    m_IsRepainted = true;
    UpdateImageDataAndMipmaps();
    return true;
}

void Texture2D::ShowQuestionMark() {
    constexpr std::string_view kRed = "...##..." // from below
                                      "...##..."
                                      "........"
                                      "...##..."
                                      "....##.."
                                      ".##..##."
                                      ".##..##."
                                      "..####..";
    InitTexture(8, 8, TextureFormat::RGB24, false);
    for (size_t i = 0; i < kRed.size(); ++i) {
        m_Picture.pixels[i * 3] = 255;
        m_Picture.pixels[i * 3 + 1] = m_Picture.pixels[i * 3 + 2] = kRed[i] == '#' ? 0 : 255;
    }
    UploadTexture();
}

void Texture2D::ReloadToGfxDevice() {
    if (m_SkipsReload) return;
    const int storedID = m_IsUploaded && m_Picture.pixels.empty() && GetPersistentManager() ? FindStoredPicture() : 0;
    if (!m_Picture.pixels.empty() || (storedID != 0 && ReadStoredPicture(storedID))) UploadTexture();
}

template <class TransferFunction> int Texture2D::TransferFields(TransferFunction& transfer, Picture& picture) {
    transfer.Transfer(picture.width, "m_Width");
    transfer.Transfer(picture.height, "m_Height");
    auto imageSize = picture.pixels.empty() ? 0 : static_cast<int>(picture.GetImageSize());
    transfer.Transfer(imageSize, "m_CompleteImageSize");
    transfer.Transfer(picture.format, "m_TextureFormat");
    transfer.Transfer(picture.mipMap, "m_MipMap");
    transfer.Transfer(m_IsReadable, "m_IsReadable");
    transfer.Transfer(m_ReadAllowed, "m_ReadAllowed");
    transfer.Align();
    transfer.Transfer(picture.imageCount, "m_ImageCount");
    int dimension = GetDimension();
    transfer.Transfer(dimension, "m_TextureDimension");
    transfer.Transfer(m_TextureSettings, "m_TextureSettings");
    transfer.Transfer(m_LightmapFormat, "m_LightmapFormat");
    transfer.Transfer(picture.pixels, "image data");
    return imageSize;
}

template <class TransferFunction> void Texture2D::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    if constexpr (TransferFunction::kIsReading) {
        // What is damaged leaves the old picture. A texture can be stored without its pixels.
        Picture stored;
        const int imageSize = TransferFields(transfer, stored);
        const size_t expected = imageSize == 0 ? 0 : stored.GetImageSize() * std::max(stored.imageCount, 0);
        const char* error = FindError(stored.width, stored.height, stored.format);
        if (!error && stored.pixels.size() != expected) error = "The pixels don't fit the size of the texture";
        if (error)
            ReportMessage(error, kLogError, GetInstanceID());
        else
            m_Picture = std::move(stored);
    } else {
        TransferFields(transfer, m_Picture);
    }
}

IMPLEMENT_CLASS(Texture2D)

} // namespace Nuvak
