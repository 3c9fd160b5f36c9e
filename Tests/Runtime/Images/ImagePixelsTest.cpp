#include "Runtime/Images/ImagePixels.h"

#include "Runtime/Images/CompressedImage.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Images/TextureEncoder.h"

#include <gmock/gmock.h>

#include <vector>

using testing::ElementsAre;
using testing::IsEmpty;
using enum TextureFormat;

TEST(ImagePixels, ColorsComeBackAsTheyWereSet) {
    const std::vector<ColorRGBAf> colors = {{1, 0, 0, 1}, {0, 1, 0, 0}, {0, 0, 1, 1}, {1, 1, 1, 0}};
    for (const TextureFormat format : {ARGB32, RGBA32, RGB24, Alpha8}) {
        const Image image(4, 3, format);
        const std::span pixels(image.pixels, CalculateImageSize(4, 3, format));
        ASSERT_TRUE(SetImagePixelBlock(image, {2, 1, 2, 2}, colors));
        std::vector<ColorRGBAf> read(4);
        ASSERT_TRUE(GetImagePixelBlock(pixels, 4, 3, format, {2, 1, 2, 2}, read));
        for (size_t i = 0; i < 4; ++i) {
            // A channel that the format hasn't reads as 1.
            ColorRGBAf expected = colors[i];
            if (format == RGB24) expected.a = 1;
            if (format == Alpha8) expected = {1, 1, 1, expected.a};
            EXPECT_EQ(read[i], expected) << static_cast<int>(format) << ", color " << i;
        }
    }
}

TEST(ImagePixels, DXTRectanglesAreThoseOfTheWholePicture) {
    const int width = 23, height = 14;
    const std::vector<uint8_t> blocks = EncodeTexture(MakeTestPicture(width, height), DXT5);
    const Image decoded(width, height, RGBA32);
    ASSERT_TRUE(DecompressNativeTextureFormat(DXT5, width, height, blocks, decoded));
    for (const PixelRectangle rectangle : {PixelRectangle{0, 0, width, height}, {5, 3, 14, 9}, {22, 13, 1, 1}}) {
        std::vector<ColorRGBAf> colors(rectangle.width * rectangle.height), expected(colors.size());
        ASSERT_TRUE(GetImagePixelBlock(blocks, width, height, DXT5, rectangle, colors));
        ASSERT_TRUE(GetImagePixelBlock({decoded.pixels, CalculateImageSize(width, height, RGBA32)}, width, height,
                                       RGBA32, rectangle, expected));
        EXPECT_EQ(colors, expected);
    }
}

TEST(ImagePixels, WhatCannotBeReadOrWrittenIsReported) {
    struct Case {
        TextureFormat format;
        PixelRectangle rectangle;
        const char* readError; // null when it can be read
        const char* writeError;
    };
    constexpr const char* kOutside = "Texture rectangle is out of bounds";
    constexpr const char* kUnwritable = "Unsupported texture format - needs to be ARGB32, RGBA32, RGB24 or Alpha8";
    constexpr const char* kUnreadable = "Unsupported texture format - needs to be ARGB32, RGBA32, RGB24, Alpha8 or DXT";
    constexpr const char* kTooSmall = "Width and height must be positive";
    constexpr int kHuge = 2147483647;
    for (const auto& [format, rectangle, readError, writeError] : {
             Case{RGBA32, {-1, -2, 1, 1}, "Texture rectangle is out of bounds (-2 < 0)", kOutside},
             Case{RGBA32, {3, 0, 2, 1}, "Texture rectangle is out of bounds (3 + 2 > 4)", kOutside},
             Case{RGBA32, {kHuge, 0, 1, 1}, "Texture rectangle is out of bounds (2147483647 + 1 > 4)", kOutside},
             Case{RGBA32, {0, 0, 0, 1}, kTooSmall, kTooSmall},
             Case{RGBA32, {0, 0, 3, 3}, nullptr, "Array size must be at least width*height"},
             Case{RGB565, {0, 0, 1, 1}, kUnreadable, kUnwritable},
             Case{DXT1, {0, 0, 1, 1}, nullptr, kUnwritable},
             Case{ETC_RGB4, {0, 0, 1, 1}, kUnreadable, kUnwritable},
         }) {
        std::vector<uint8_t> pixels(CalculateImageSize(4, 4, format), 5);
        std::vector<ColorRGBAf> colors(9);
        const ReportedMessages reported;
        EXPECT_EQ(GetImagePixelBlock(pixels, 4, 4, format, rectangle, colors), !readError);
        EXPECT_FALSE(SetImagePixelBlock(ImageView(4, 4, format, pixels.data()), rectangle, std::span(colors).first(8)));
        std::vector<std::string> expected = {writeError};
        if (readError) expected.insert(expected.begin(), readError);
        EXPECT_EQ(reported.messages, expected);
        EXPECT_THAT(pixels, testing::Each(5));
    }
}

TEST(ImagePixels, PlacesOutsideWrapAroundOrMoveToTheBorder) {
    struct Case {
        int x;
        bool repeat;
        int column;
    };
    for (const auto& [x, repeat, column] :
         {Case{-1, true, 3}, Case{-1, false, 0}, Case{9, true, 1}, Case{9, false, 3}}) {
        const Image image(4, 2, Alpha8);
        SetImagePixel(image, x, 1, repeat, ColorRGBAf::kWhite);
        EXPECT_EQ(image.Row(1)[column], 255) << x << (repeat ? " repeated" : " clamped");
    }
}
