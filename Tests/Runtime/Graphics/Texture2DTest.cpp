// Also runs under the thread sanitiser.

#include "Runtime/Graphics/Texture2D.h"

#include "Runtime/BaseClasses/ScriptException.h"
#include "Runtime/Images/ImageFile.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Utilities/File.h"
#include "Tests/Damage.h"
#include "Tests/Pictures.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Graphics/GraphicsTest.h"
#include "Tests/Runtime/Images/TextureEncoder.h"
#include "Tests/TemporaryFolder.h"
#include "Tools/SerializedFileWriter.h"

#include <gmock/gmock.h>

#include <cmath>
#include <random>

using testing::ElementsAre;
using testing::IsEmpty;
using enum TextureFormat;

namespace {

/// A texture with an RGBA32 picture in any format, as an importer makes it.
Owned<Texture2D> MakeTexture(const ImageView& picture, TextureFormat format, bool mipMap) {
    Owned<Texture2D> texture(CreateObject<Texture2D>());
    texture->InitTexture(picture.width, picture.height, RGBA32, true);
    texture->GetImageReference().BlitFrom(picture);
    texture->RebuildMipMap();
    std::vector<std::vector<uint8_t>> levels;
    for (int level = 0; level < (mipMap ? texture->CountMipmaps() : 1); ++level)
        levels.push_back(EncodeTexture(texture->GetImageReference(0, level), format));

    texture->InitTexture(picture.width, picture.height, format, mipMap);
    for (size_t level = 0; level < levels.size(); ++level)
        std::ranges::copy(levels[level], texture->GetLevelData(0, static_cast<int>(level)).begin());
    return texture;
}

Owned<Texture2D> MakeTexture(int width, int height, TextureFormat format, bool mipMap) {
    return MakeTexture(MakeTestPicture(width, height), format, mipMap);
}

/// Hills under a sun, with a sky that fades towards the top left.
Image PaintLandscape(int width, int height) {
    const auto colorAt = [](float u, float v) -> ColorRGBAf {
        if (v < 0.25f + 0.1f * std::sin(u * 7)) return {0.15f, 0.3f + v, 0.1f, 1};
        if (v < 0.65f - std::abs(u - 0.3f)) return {0.55f, 0.3f + u * 0.2f, 0.25f, 1};
        if (std::hypot(u - 0.72f, v - 0.72f) < 0.16f) return {1, 0.85f, 0.2f, 1};
        return {0.9f - v * 0.7f, 0.9f - v * 0.4f, 1, std::min(1.0f, 2 * (1 - v + u))};
    };
    Image picture(width, height, RGBA32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            SetImagePixel(picture, x, y, false, colorAt((x + 0.5f) / width, (y + 0.5f) / height));
    return picture;
}

bool HasOnlyPowersOfTwo(TextureFormat format) { return format >= PVRTC_RGB2 && format <= PVRTC_RGBA4; }

std::vector<std::byte> Store(Object& object) {
    std::vector<std::byte> bytes;
    BinaryWriteTransfer transfer(bytes);
    object.VirtualTransfer(transfer);
    return bytes;
}

void Read(Object& object, std::span<const std::byte> bytes) {
    MemoryCacher cache(bytes);
    BinaryReadTransfer transfer(cache, 0, bytes.size());
    object.VirtualTransfer(transfer);
}

std::vector<uint8_t> PixelsOf(Texture2D& texture) {
    const std::span<uint8_t> level = texture.GetLevelData();
    return {level.begin(), level.end()};
}

class Texture2DTest : public GraphicsTest {};

class TextureSheet : public GraphicsTest {
protected:
    static constexpr int kSheetWidth = 1000, kSheetHeight = 512, kCellWidth = 500, kCellHeight = 72;

    TextureSheet() : GraphicsTest(kSheetWidth, kSheetHeight) {}
};

} // namespace

// A row for each format, down the left half and then the right: the source, the texture without mip levels, with them
// in full, half and quarter size; then a source with odd sides, as materials show it, and as the GUI does.
TEST_F(TextureSheet, ShowsEveryFormatBesideItsSource) {
    GetGfxDevice().Clear(kClearAllBuffers, {0.45f, 0.45f, 0.45f, 1});
    int cell = 0;
    for (const TextureFormat format : {RGB24, RGBA32, ARGB32, RGB565, ARGB4444, Alpha8, ETC_RGB4, DXT1, DXT3, DXT5,
                                       PVRTC_RGB2, PVRTC_RGBA2, PVRTC_RGB4, PVRTC_RGBA4}) {
        PixelRectangle place = {cell / 7 * kCellWidth + 6, kSheetHeight - (cell % 7 + 1) * kCellHeight, 0, 0};
        ++cell;
        const auto draw = [&](const Owned<Texture2D>& texture, int divisor = 1, bool asTheGUI = false) {
            texture->UploadTexture();
            place = {place.x + place.width + 4, place.y, texture->GetWidth() / divisor, texture->GetHeight() / divisor};
            const BlendStateDesc blend = {kBlendSourceAlpha, kBlendOneMinusSourceAlpha};
            const Vector2f texel = texture->GetTexelSize();
            if (asTheGUI)
                DrawTexture(texture->GetTextureID(), place, place.width * texel.x, place.height * texel.y, blend);
            else
                DrawTexture(texture->GetSampledTexture()->id, place, 1, 1, blend);
        };
        const Image even = PaintLandscape(64, 64), odd = PaintLandscape(53, 37);
        draw(MakeTexture(even, RGBA32, false));
        draw(MakeTexture(even, format, false));
        for (const int divisor : {1, 2, 4}) draw(MakeTexture(even, format, true), divisor);
        if (HasOnlyPowersOfTwo(format)) continue;
        draw(MakeTexture(odd, RGBA32, false), 1, true);
        draw(MakeTexture(odd, format, true));
        draw(MakeTexture(odd, format, false), 1, true);
    }
    Image sheet = ReadPicture(kSheetWidth, kSheetHeight);
    sheet.ReformatImage(kSheetWidth, kSheetHeight, RGB24);
    ExpectPicture(sheet, "Tests/Runtime/Graphics/TextureFormats.png");
}

TEST_F(Texture2DTest, EveryFormatIsDrawnLikeItsSource) {
    struct Format {
        TextureFormat format;
        int tolerance; // of the mean colour
        bool hasColor = true;
    };
    struct Size {
        int width, height;
    };
    for (const auto& [format, tolerance, hasColor] :
         {Format{Alpha8, 0, false}, Format{ARGB4444, 9}, Format{RGB24, 1}, Format{RGBA32, 1}, Format{ARGB32, 1},
          Format{RGB565, 5}, Format{DXT1, 5}, Format{DXT3, 5}, Format{DXT5, 5}, Format{PVRTC_RGB2, 10},
          Format{PVRTC_RGBA2, 10}, Format{PVRTC_RGB4, 8}, Format{PVRTC_RGBA4, 8}, Format{ETC_RGB4, 5}})
        for (const auto& [width, height] : {Size{64, 64}, Size{64, 32}, Size{50, 37}})
            for (const bool mipMap : {false, true}) {
                if (HasOnlyPowersOfTwo(format) && width == 50) continue;
                SCOPED_TRACE(testing::Message() << "format " << static_cast<int>(format) << ", " << width << " x "
                                                << height << (mipMap ? " with mip maps" : ""));
                const auto texture = MakeTexture(width, height, format, mipMap);
                texture->Awake(kAwakeLoaded);

                // As materials show it, in its own size and, from a smaller level, in half; then as the GUI does.
                const PixelRectangle places[] = {
                    {0, 0, width, height}, {64, 0, width / 2, height / 2}, {128, 0, width, height}};
                GetGfxDevice().Clear(kClearAllBuffers, ColorRGBAf::kBlack);
                DrawTexture(texture->GetSampledTexture()->id, places[0]);
                DrawTexture(texture->GetSampledTexture()->id, places[1]);
                DrawTexture(texture->GetTextureID(), places[2], static_cast<float>(width) / texture->GetGLWidth(),
                            static_cast<float>(height) / texture->GetGLHeight());
                const Image drawn = ReadPicture(kWidth, kHeight);
                for (const auto& [x, y, placeWidth, placeHeight] : places) {
                    Image source = MakeTestPicture(width, height);
                    source.ReformatImage(placeWidth, placeHeight, RGBA32, BlitMode::ScaleFiltered);
                    double difference = 0;
                    for (int row = 0; row < placeHeight; ++row)
                        for (int column = 0; column < placeWidth * 4; ++column)
                            if (column % 4 != 3)
                                difference += std::abs((hasColor ? source.Row(row)[column] : 0) -
                                                       drawn.Row(y + row)[x * 4 + column]);
                    EXPECT_LE(difference / (placeWidth * placeHeight * 3), tolerance + 1) << "at " << x;
                }
            }
}

// The encoders of these tests make only the simplest blocks, and might share a mistake with the decoders.
TEST_F(Texture2DTest, RandomBlocksAreDecodedAsTheDriverDoes) {
    std::minstd_rand random(1);
    for (const TextureFormat format : {DXT1, DXT3, DXT5, ETC_RGB4}) {
        if (!gGraphicsCaps.compressedFormats[static_cast<size_t>(format)]) continue;
        const Owned<Texture2D> texture(Texture2D::Create(kWidth, kHeight, format, false));
        const std::span<uint8_t> blocks = texture->GetLevelData();
        std::ranges::generate(blocks, [&] { return static_cast<uint8_t>(random() >> 8); });
        // ETC leaves open what a second colour beyond the range is.
        for (size_t i = 0; format == ETC_RGB4 && i < blocks.size(); ++i)
            if (i % 8 < 3) blocks[i] = std::clamp<uint8_t>(blocks[i], 4 << 3, 28 << 3);
        texture->SetFilterMode(kFilterPoint);
        texture->Apply();
        DrawTexture(texture->GetTextureID(), {0, 0, kWidth, kHeight});

        const Image decoded(kWidth, kHeight, RGBA32);
        ASSERT_TRUE(texture->GetImageAsRGBA32(0, decoded.pixels));
        EXPECT_EQ(ShareOfDifferentPixels(ReadPicture(kWidth, kHeight), decoded, 2), 0) << static_cast<int>(format);
    }
}

TEST_F(Texture2DTest, StoredTexturesComeBackOrLeaveTheOldPicture) {
    std::vector<std::vector<std::byte>> files;
    for (const TextureFormat format : {RGB24, ARGB4444, DXT1, DXT5, PVRTC_RGB2, PVRTC_RGBA4, ETC_RGB4}) {
        const auto texture = MakeTexture(HasOnlyPowersOfTwo(format) || format == DXT1 ? 16 : 13, 8, format, true);
        texture->SetName("Mud");
        texture->SetWrapMode(kWrapClamp);
        files.push_back(Store(*texture));

        const Owned<Texture2D> copy(CreateObject<Texture2D>());
        Read(*copy, files.back());
        EXPECT_EQ(Store(*copy), files.back());
        EXPECT_EQ(PixelsOf(*copy), PixelsOf(*texture));
    }

    constexpr int kCount = 1000;
    const SilentConsole silence;
    const NoHugeAllocations watch;
    int refused = 0;
    for (int i = 0; i < kCount; ++i) {
        const Owned<Texture2D> texture(CreateObject<Texture2D>());
        texture->InitTexture(999, 1, Alpha8, false);
        std::ranges::fill(texture->GetLevelData(), uint8_t(77));
        // Mostly the fields before the pixels.
        const std::vector<std::byte>& original = files[i % files.size()];
        const std::string bytes(reinterpret_cast<const char*>(original.data()), original.size());
        const size_t end = i % 4 ? 64 : bytes.size();
        const std::string file = Damage(bytes.substr(0, end)) + bytes.substr(end);

        const ReportedMessages reported;
        Read(*texture, std::as_bytes(std::span(file)));
        if (texture->GetDataWidth() == 999) {
            ++refused;
            ASSERT_FALSE(reported.messages.empty());
            ASSERT_EQ(PixelsOf(*texture), std::vector<uint8_t>(999, 77));
        } else {
            texture->AwakeOnLoadingThread();
            Texture2D::UploadQueuedTextures(); // reads all pixels
            if (texture->IsReadable()) texture->GetPixels();
        }
    }
    EXPECT_GT(refused, kCount / 4);
    EXPECT_LT(refused, kCount * 3 / 4);
}

TEST_F(Texture2DTest, QualitySettingsReachTexturesInMemory) {
    // White, and red in its smaller levels. Only its file keeps the pixels.
    const auto original = MakeTexture(64, 64, RGBA32, true);
    original->GetImageReference().ClearImage(0xFFFFFFFF);
    for (int level = 1; level < original->CountMipmaps(); ++level)
        original->GetImageReference(0, level).ClearImage(0xFFFF0000);
    original->SetReadable(false);
    const TemporaryFolder folder;
    const SerializedObject stored = {1, Texture2D::kClassID, Store(*original)};
    const std::vector<std::byte> file = WriteSerializedFile({&stored, 1});
    ASSERT_TRUE(WriteBufferToNewFile(file.data(), file.size(), folder / "level0"));
    PersistentManager manager;
    const int instanceID = manager.GetInstanceIDOfStoredObject(folder / "level0", 1);
    const Owned<Texture2D> texture(DynamicCast<Texture2D>(FindOrLoadObject(instanceID)));
    ASSERT_TRUE(texture);
    EXPECT_THAT(texture->GetLevelData(), IsEmpty());
    texture->SetFilterMode(kFilterPoint);

    const auto drawnColor = [&] {
        DrawTexture(texture->GetTextureID(), {0, 0, 64, 64});
        return ReadPixel(32, 32);
    };
    EXPECT_EQ(drawnColor(), 0xFFFFFFFFu);
    Texture::SetMipSkipLevel(1);
    EXPECT_EQ(drawnColor(), 0xFF0000FFu);
    EXPECT_EQ(texture->GetSettings().m_FilterMode, kFilterPoint);

    texture->SetSkipReload(true);
    Texture::SetMipSkipLevel(0);
    EXPECT_EQ(drawnColor(), 0xFF0000FFu);
}

TEST_F(Texture2DTest, ScriptsReadAndChangePixels) {
    const Owned<Texture2D> texture(Texture2D::Create(4, 2));
    const std::vector<ColorRGBAf> colors(8, ColorRGBAf::kRed);
    ASSERT_TRUE(texture->SetPixels(colors));
    texture->SetPixel(-1, 0, {0, 0, 1, 1}); // repeats
    texture->Apply();
    DrawTexture(texture->GetTextureID(), {0, 0, 4, 2});
    EXPECT_EQ(ReadPixel(0, 0), 0xFF0000FFu);
    EXPECT_EQ(ReadPixel(3, 0), 0x0000FFFFu);
    EXPECT_EQ(texture->GetPixels()[3], (ColorRGBAf{0, 0, 1, 1}));
    EXPECT_TRUE(texture->GetPixels({9, 9, 0, 1}, {}));

    const ReportedMessages reported;
    ColorRGBAf color;
    texture->SetName("Mud");
    texture->GetPixels({0, 0, 1, 1}, {&color, 1}, 3);
    texture->SetPixel(0, 0, color, 1);
    texture->GetPixels({0, 0, 2, 1}, {&color, 1});
    texture->Resize(4, 4, DXT1, false);
    texture->Resize(10001, 4);
    texture->InitTexture(4, 4, static_cast<TextureFormat>(21), false);
    EXPECT_EQ(texture->GetDataHeight(), 2);
    EXPECT_THAT(reported.messages,
                ElementsAre("Invalid mip level", "SetPixel called on an undefined image (valid values are 0 - 0",
                            "Array size must be at least width*height", "Can't resize to a compressed texture format",
                            "Texture has out of range widht / height", "TextureFormat is invalid!"));

    texture->Apply(true, true);
    EXPECT_THAT([&] { texture->GetPixels(); },
                testing::ThrowsMessage<ScriptException>(testing::StartsWith("Texture 'Mud' is not readable")));
    EXPECT_THROW(texture->Apply(), ScriptException);
    EXPECT_THROW(Texture2D::Create(-1, 4), ScriptException);

    const Owned<Texture2D> copy(CreateObject<Texture2D>());
    copy->CopyReleasedData(*texture);
    EXPECT_THAT(reported.messages.back(), testing::StartsWith("The copy of the texture 'Mud' is empty"));
}

TEST_F(Texture2DTest, ReadingTheScreenLeavesOutWhatLiesOutside) {
    GetGfxDevice().Clear(kClearAllBuffers, ColorRGBAf::kWhite);
    struct Case {
        PixelRectangle source;
        int x, y;
        PixelRectangle changed;
    };
    for (const auto& [source, x, y, changed] :
         {Case{{0, 0, 8, 8}, 0, 0, {0, 0, 8, 8}}, Case{{0, 0, 8, 8}, 5, 6, {5, 6, 3, 2}},
          Case{{-5, 0, 7, 8}, 0, 0, {0, 0, 2, 8}}, Case{{3, 3, 4, 4}, -2, -3, {0, 0, 2, 1}},
          Case{{0, 0, 100, 1}, -90, 0, {0, 0, 8, 1}}, Case{{0, 0, 8, 8}, 8, 0, {}}, Case{{0, 0, -1, 8}, 0, 0, {}}}) {
        const Owned<Texture2D> texture(Texture2D::Create(8, 8, RGB24));
        texture->ReadPixels(source, x, y);
        Image expected(8, 8, RGB24);
        expected.ClipImage(changed.x, changed.y, changed.width, changed.height).ClearImage(0xFFFFFFFF);
        EXPECT_EQ(ShareOfDifferentPixels(texture->GetImageReference(), expected, 0), 0)
            << source.x << " " << source.y << " to " << x << " " << y;
    }
}

TEST_F(Texture2DTest, ImageFilesReplaceThePictureWhenTheyAreSound) {
    std::vector<uint8_t> file;
    ASSERT_TRUE(ConvertImageToPNGBuffer(MakeTestPicture(20, 10), file));
    const std::vector<uint8_t> damaged(file.begin(), file.end() - 20);
    const Owned<Texture2D> texture(Texture2D::Create(2, 2));
    EXPECT_TRUE(texture->LoadImage(file));
    EXPECT_EQ(texture->GetDataWidth(), 20);
    EXPECT_EQ(texture->GetTextureFormat(), ARGB32);
    const std::vector<uint8_t> pixels = PixelsOf(*texture);

    const ReportedMessages reported;
    EXPECT_FALSE(texture->LoadImage(damaged));
    EXPECT_EQ(PixelsOf(*texture), pixels);

    // Without a picture to keep, a question mark shows that something is wrong.
    const Owned<Texture2D> empty(CreateObject<Texture2D>());
    EXPECT_FALSE(empty->LoadImage(damaged));
    EXPECT_EQ(empty->GetDataWidth(), 8);
    DrawTexture(empty->GetTextureID(), {0, 0, 8, 8});
    EXPECT_EQ(ReadPixel(3, 0), 0xFF0000FFu);
    EXPECT_EQ(ReadPixel(0, 0), 0xFFFFFFFFu);
    EXPECT_EQ(reported.messages.size(), 2);

    EXPECT_TRUE(texture->LoadImage(file, 20));
    EXPECT_FALSE(texture->LoadImage(file, 19));
    ASSERT_TRUE(ConvertImageToPNGBuffer(Image(4097, 1, RGB24), file));
    EXPECT_FALSE(texture->LoadImage(file));
    EXPECT_EQ(reported.messages.back(), "The image can't be read: it is too large");
}
