#include "Runtime/Images/CompressedImage.h"
#include "Tests/Runtime/Images/TextureEncoder.h"

#include <gmock/gmock.h>

#include <cmath>

using enum TextureFormat;

namespace {

Image Decode(std::span<const uint8_t> level, int width, int height, TextureFormat format) {
    Image decoded(width, height, RGBA32);
    if (IsCompressedTextureFormat(format)) {
        EXPECT_TRUE(DecompressNativeTextureFormat(format, width, height, level, decoded));
    } else {
        std::vector<uint8_t> pixels(level.begin(), level.end());
        decoded.BlitFrom(ImageView(width, height, format, pixels.data()));
    }
    return decoded;
}

/// The mean difference of one channel.
double Difference(const ImageView& a, const ImageView& b, int channel) {
    double sum = 0;
    for (int y = 0; y < a.height; ++y)
        for (int x = 0; x < a.width; ++x) sum += std::abs(a.Row(y)[x * 4 + channel] - b.Row(y)[x * 4 + channel]);
    return sum / a.width / a.height;
}

} // namespace

TEST(TextureFormats, EveryFormatShowsItsSource) {
    struct Format {
        TextureFormat format;
        double color, alpha; // the mean differences that are allowed; negative for a channel that isn't kept
    };
    struct Size {
        int width, height;
    };
    for (const auto& [format, color, alpha] :
         {Format{Alpha8, -1, 0}, Format{ARGB4444, 15, 15}, Format{RGB24, 0, -1}, Format{RGBA32, 0, 0},
          Format{ARGB32, 0, 0}, Format{RGB565, 7, -1}, Format{DXT1, 8, -1}, Format{DXT3, 8, 7}, Format{DXT5, 8, 4},
          Format{PVRTC_RGBA2, 12, 16}, Format{PVRTC_RGBA4, 9, 13}, Format{ETC_RGB4, 8, -1}})
        for (const auto& [width, height] : {Size{64, 32}, Size{16, 64}, Size{37, 21}, Size{5, 3}, Size{1, 1}}) {
            const bool isPVRTC = format == PVRTC_RGBA2 || format == PVRTC_RGBA4;
            if (isPVRTC && width % 2 == 1 && width > 1) continue; // it has only powers of two

            // The chain of the source, and the same chain in the format, as a file holds it.
            const Image picture = MakeTestPicture(width, height);
            std::vector<uint8_t> levels(CalculateImageMipMapSizeFull(width, height, RGBA32));
            ImageView(width, height, RGBA32, levels.data()).BlitFrom(picture);
            CreateMipMap(levels.data(), width, height, RGBA32);
            const auto sourceLevel = [&](int level) {
                return ImageView(GetMipMapSide(width, level), GetMipMapSide(height, level), RGBA32,
                                 levels.data() + CalculateImageMipMapSize(width, height, RGBA32, level));
            };
            std::vector<uint8_t> file;
            for (int level = 0; level < CalculateMipMapCount(width, height); ++level)
                for (const uint8_t byte : EncodeTexture(sourceLevel(level), format)) file.push_back(byte);
            ASSERT_EQ(file.size(), CalculateImageMipMapSizeFull(width, height, format));

            for (int level = 0; level < CalculateMipMapCount(width, height); ++level) {
                const ImageView source = sourceLevel(level);
                SCOPED_TRACE(testing::Message() << "format " << static_cast<int>(format) << ", " << source.width
                                                << " x " << source.height << " of " << width << " x " << height);
                const size_t start = CalculateImageMipMapSize(width, height, format, level);
                const size_t size = CalculateImageSize(source.width, source.height, format);
                const Image decoded = Decode(std::span(file).subspan(start, size), source.width, source.height, format);
                // PVRTC mixes colours of neighbouring blocks, and levels with few blocks come out coarse.
                const int slack = isPVRTC && std::min(source.width, source.height) < 16 ? 3 : 1;
                for (int channel = 0; channel < 3 && color >= 0; ++channel)
                    EXPECT_LE(Difference(decoded, source, channel), color * slack) << "channel " << channel;
                if (alpha >= 0)
                    EXPECT_LE(Difference(decoded, source, 3), alpha * slack);
                else
                    EXPECT_EQ(decoded.pixels[3], 255);
            }
        }
}

// Blocks that the encoder of the tests doesn't write, or not in all their forms.
TEST(TextureFormats, SpecialBlocksAreDecoded) {
    struct Case {
        const char* name;
        TextureFormat format;
        std::vector<uint8_t> block;  // the rest is 0
        std::vector<uint8_t> pixels; // the first ones
    };
    for (const auto& [name, format, block, pixels] : {
             Case{"DXT1 with a middle colour and black",
                  DXT1,
                  {0, 0, 0xFF, 0xFF, 0b11'10'01'00},
                  {0, 0, 0, 255, 255, 255, 255, 255, 127, 127, 127, 255, 0, 0, 0, 255}},
             Case{"DXT3 always with two middle colours",
                  DXT3,
                  {0x10, 0x32, 0, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF, 0b11'10'01'00},
                  {0, 0, 0, 0, 255, 255, 255, 17, 85, 85, 85, 34, 170, 170, 170, 51}},
             Case{"DXT5 with 0 and 255 besides six alphas",
                  DXT5,
                  {10, 20, 0b10'111'110, 0b0000'010'0},
                  {0, 0, 0, 0, 0, 0, 0, 255, 0, 0, 0, 12, 0, 0, 0, 12}},
             Case{"PVRTC with a transparent pixel",
                  PVRTC_RGBA4,
                  {0b11'10'01'00, 0, 0, 0, 0x01, 0x80, 0xFF, 0xFF},
                  {0, 0, 0, 255, 127, 127, 127, 255, 127, 127, 127, 0, 255, 255, 255, 255}},
             Case{"PVRTC with weights from all neighbours",
                  PVRTC_RGBA2,
                  {0x0E, 0, 0, 0, 0x01, 0x80, 0xFF, 0xFF},
                  {255, 255, 255, 255, 127, 127, 127, 255}},
             Case{"PVRTC with weights from both sides",
                  PVRTC_RGBA2,
                  {0x0F, 0, 0, 0, 0x01, 0x80, 0xFF, 0xFF},
                  {255, 255, 255, 255, 255, 255, 255, 255}},
             Case{"PVRTC with weights from below and above",
                  PVRTC_RGBA2,
                  {0x0F, 0, 0x10, 0, 0x01, 0x80, 0xFF, 0xFF},
                  {255, 255, 255, 255, 0, 0, 0, 255}},
         }) {
        std::vector<uint8_t> data(CalculateImageSize(8, 4, format));
        for (size_t start = 0; start < data.size(); start += GetBlockLayout(format).bytes)
            std::ranges::copy(block, data.begin() + start);
        const Image decoded = Decode(data, 8, 4, format);
        EXPECT_EQ(std::vector(decoded.pixels, decoded.pixels + pixels.size()), pixels) << name;
    }
}

TEST(TextureFormats, BlocksCopiedIntoALargerPictureShowTheSame) {
    const std::vector<uint8_t> blocks = EncodeTexture(MakeTestPicture(12, 8), DXT1);
    std::vector<uint8_t> padded(CalculateImageSize(16, 16, DXT1), 7), withAlpha(CalculateImageSize(16, 16, DXT5));
    CopyImageBlocksPadded(DXT1, blocks, 12, 8, padded, 16);
    EXPECT_EQ(padded.back(), 7);
    CopyImageBlocksPadded(DXT1, blocks, 12, 8, padded, 16, true);
    EXPECT_EQ(padded.back(), 0);
    ExpandColorBlocksWithOpaqueAlpha(blocks, 12, 8, withAlpha, 16);
    for (int channel = 0; channel < 4; ++channel) {
        EXPECT_EQ(Difference(Decode(blocks, 12, 8, DXT1), Decode(padded, 16, 16, DXT1), channel), 0);
        EXPECT_EQ(Difference(Decode(blocks, 12, 8, DXT1), Decode(withAlpha, 16, 16, DXT5), channel), 0);
    }
}

TEST(TextureFormats, WhatCannotBeDecodedIsGrey) {
    struct Case {
        TextureFormat format;
        int width, height;
        size_t missing;
    };
    for (const auto& [format, width, height, missing] :
         {Case{ATC_RGB4, 5, 5, 0}, Case{Format13, 5, 5, 0}, Case{DXT1, 5, 5, 1}, Case{PVRTC_RGB4, 16, 12, 0}}) {
        const std::vector<uint8_t> data(CalculateImageSize(width, height, format) - missing);
        const Image decoded(width, height, RGBA32);
        EXPECT_FALSE(DecompressNativeTextureFormat(format, width, height, data, decoded));
        const uint8_t* last = decoded.Row(height - 1) + (width - 1) * 4;
        EXPECT_THAT(std::vector(last, last + 4), testing::ElementsAre(128, 128, 128, 255)) << static_cast<int>(format);
    }
}
