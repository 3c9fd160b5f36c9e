#include "Runtime/Images/Image.h"

#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <vector>

using testing::ElementsAre;
using testing::IsEmpty;
using enum TextureFormat;

namespace {

using Bytes = std::vector<uint8_t>;

/// Converts or scales a picture given by its bytes.
Bytes Blit(Bytes from, int width, int height, TextureFormat format, int newWidth, int newHeight,
           TextureFormat newFormat, BlitMode mode = BlitMode::Convert) {
    Bytes to(CalculateImageSize(newWidth, newHeight, newFormat));
    ImageView(newWidth, newHeight, newFormat, to.data()).BlitFrom(ImageView(width, height, format, from.data()), mode);
    return to;
}

} // namespace

TEST(Image, ChannelsConvertByTheirHighestBits) {
    struct Case {
        TextureFormat from, to;
        Bytes pixel, converted;
    };
    for (const auto& [from, to, pixel, converted] : {
             Case{RGB565, RGBA32, {0xFF, 0xFF}, {0xF8, 0xFC, 0xF8, 0xFF}},
             Case{RGB24, ARGB4444, {0x1F, 0x2F, 0x3F}, {0x23, 0xF1}},
             Case{ARGB4444, RGBA32, {0x34, 0x12}, {0x20, 0x30, 0x40, 0x10}},
             Case{RGBA32, ARGB32, {1, 2, 3, 4}, {4, 1, 2, 3}},
             Case{ARGB32, RGB24, {1, 2, 3, 4}, {2, 3, 4}},
             Case{Alpha8, RGBA32, {9}, {0, 0, 0, 9}},
             Case{RGB24, Alpha8, {1, 2, 3}, {255}},
         })
        EXPECT_EQ(Blit(pixel, 1, 1, from, 1, 1, to), converted)
            << static_cast<int>(from) << " to " << static_cast<int>(to);

    // Grey has the weight of each colour, and loses one step to rounding.
    uint8_t color[] = {255, 0, 0}, grey[] = {255}, result[1];
    const BlitSurface rgb = {1, 1, 3, PixelFormat::Color(3, 0xFF, 0xFF00, 0xFF0000, 0), color};
    const BlitSurface intensity = {1, 1, 1, PixelFormat::Luminance(1, 0xFF, 0), result};
    BlitSurface::Blit(intensity, rgb, BlitMode::Convert);
    EXPECT_EQ(result[0], 76);
    BlitSurface::Blit(intensity, {1, 1, 1, PixelFormat::Luminance(1, 0xF0, 0), grey}, BlitMode::Convert);
    EXPECT_EQ(result[0], 238);
    BlitSurface::Blit(rgb, {1, 1, 1, PixelFormat::Luminance(1, 0xFF, 0), grey}, BlitMode::Convert);
    EXPECT_THAT(color, ElementsAre(255, 255, 255));
}

TEST(Image, ScalingTakesTheRightPixels) {
    Bytes steps(16);
    for (int i = 0; i < 16; ++i) steps[i] = static_cast<uint8_t>(i * 10);
    struct Case {
        const char* name;
        Bytes scaled, expected;
    };
    const Bytes row = {0, 100, 200};
    const Bytes red = {0x00, 0x00, 0x00, 0xF8}; // two RGB565 pixels, the second one red
    for (const auto& [name, scaled, expected] : {
             Case{"copy of what fits", Blit(steps, 4, 4, Alpha8, 2, 3, Alpha8), {0, 10, 40, 50, 80, 90}},
             Case{"nearest", Blit(steps, 4, 4, Alpha8, 2, 2, Alpha8, BlitMode::ScaleNearest), {50, 70, 130, 150}},
             Case{"half", Blit(steps, 4, 4, Alpha8, 2, 2, Alpha8, BlitMode::ScaleFiltered), {25, 45, 105, 125}},
             Case{"larger", Blit(row, 3, 1, Alpha8, 5, 1, Alpha8, BlitMode::ScaleFiltered), {0, 50, 100, 150, 200}},
             Case{"packed channels", Blit(red, 2, 1, RGB565, 1, 1, RGB565, BlitMode::ScaleFiltered), {0x00, 0x78}},
             Case{"nearest when converting",
                  Blit(steps, 4, 4, Alpha8, 2, 2, RGBA32, BlitMode::ScaleFiltered),
                  {0, 0, 0, 50, 0, 0, 0, 70, 0, 0, 0, 130, 0, 0, 0, 150}},
         })
        EXPECT_EQ(scaled, expected) << name;
}

TEST(Image, FloatPicturesAreOnlyCopiedAndFlipped) {
    const ReportedMessages reported;
    Image image(1, 2, ARGBFloat), copy(1, 2, ARGBFloat), other(1, 2, RGBA32);
    image.pixels[0] = 7;
    copy.BlitFrom(image);
    copy.FlipImageY();
    EXPECT_EQ(copy.Row(1)[0], 7);
    EXPECT_THAT(reported.messages, IsEmpty());

    other.BlitFrom(image);
    image.ClearImage(0xFFFFFFFF);
    EXPECT_EQ(other.pixels[3], 0);
    EXPECT_EQ(image.pixels[0], 7);
    EXPECT_THAT(reported.messages, ElementsAre("Float blitting is not supported in the standalone player",
                                               "Clearing float images not supported in player"));
}

TEST(Image, ClearingChangesTheChosenChannelsOfAClippedPart) {
    Image image(3, 2, ARGB4444);
    image.ClearImage(0x11223344);
    image.ClipImage(1, -5, 9, 6).ClearImage(0xFF000000, kClearAlpha); // the lower right part
    EXPECT_THAT(std::vector(image.pixels, image.pixels + 12),
                ElementsAre(0x34, 0x12, 0x34, 0xF2, 0x34, 0xF2, 0x34, 0x12, 0x34, 0xF2, 0x34, 0xF2));
    EXPECT_FALSE(image.ClipImage(3, 0, 1, 1).IsValid());
    EXPECT_FALSE(image.ClipImage(0, 0, -1, 1).IsValid());
}

TEST(Image, PaddingRepeatsTheLastUsedPixels) {
    Image image(4, 3, Alpha8);
    const Bytes used = {1, 2, 0, 0, 3, 4, 0, 0, 0, 0, 0, 0};
    std::ranges::copy(used, image.pixels);
    image.PadImageBorder(2, 2);
    EXPECT_THAT(std::vector(image.pixels, image.pixels + 12), ElementsAre(1, 2, 2, 2, 3, 4, 4, 4, 3, 4, 4, 4));
}
