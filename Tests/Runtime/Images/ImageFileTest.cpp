#include "Runtime/Images/ImageFile.h"

#include "Tests/Damage.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Runtime/Images/ImageFileMaker.h"
#include "Tests/Runtime/Images/TextureEncoder.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using enum TextureFormat;

namespace {

using Bytes = std::vector<uint8_t>;

Bytes PixelsOf(const ImageView& image) { return {image.pixels, image.pixels + image.height * image.rowBytes}; }

Image RGBPicture(int width, int height) {
    Image picture = MakeTestPicture(width, height);
    picture.ReformatImage(width, height, RGB24);
    return picture;
}

void StoreBigEndian(uint8_t* to, uint32_t value) {
    for (int i = 0; i < 4; ++i) to[i] = static_cast<uint8_t>(value >> (24 - 8 * i));
}

uint32_t LoadBigEndian(const uint8_t* from) {
    return static_cast<uint32_t>(from[0]) << 24 | from[1] << 16 | from[2] << 8 | from[3];
}

/// Corrects the checksum of every part of a PNG file, so that a decoder looks at what was changed.
void CorrectChecksums(Bytes& png) {
    for (size_t start = 8; start + 12 <= png.size();) {
        const size_t length = LoadBigEndian(&png[start]);
        if (length > png.size() - start - 12) return;
        uint32_t checksum = ~0u;
        for (size_t i = start + 4; i < start + 8 + length; ++i) {
            checksum ^= png[i];
            for (int bit = 0; bit < 8; ++bit) checksum = checksum >> 1 ^ (checksum & 1 ? 0xEDB88320u : 0);
        }
        StoreBigEndian(&png[start + 8 + length], ~checksum);
        start += length + 12;
    }
}

/// Decodes, and fails the test when a file that was refused changed the picture or wasn't reported.
bool DecodeOverOldPicture(const Bytes& file) {
    const ReportedMessages reported;
    Image image(2, 1, RGBA32);
    image.ClearImage(0xFF123456);
    const Bytes before = PixelsOf(image);
    const SilentConsole silence;
    if (DecodeImageFile(file, image)) return true;
    EXPECT_EQ(PixelsOf(image), before);
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("The image can't be read: ")));
    return false;
}

} // namespace

TEST(ImageFile, PNGKeepsEveryPixel) {
    const Image picture = MakeTestPicture(37, 21);
    for (const TextureFormat format : {RGBA32, ARGB32, RGB24, RGB565, Alpha8}) {
        Image image = MakeTestPicture(37, 21);
        image.ReformatImage(37, 21, format);
        Bytes file;
        ASSERT_TRUE(ConvertImageToPNGBuffer(image, file));
        Image decoded;
        ASSERT_TRUE(DecodeImageFile(file, decoded));
        EXPECT_EQ(decoded.format, ARGB32);

        image.ReformatImage(37, 21, ARGB32);
        EXPECT_EQ(PixelsOf(decoded), PixelsOf(image)) << static_cast<int>(format);
    }
}

TEST(ImageFile, PNGOfEveryKindBecomesARGB) {
    const std::vector<png_color> palette = {{10, 20, 30}, {40, 50, 60}};
    struct Case {
        const char* name;
        PNGDescription file;
        Bytes pixels; // the upper row last
    };
    for (const auto& [name, file, pixels] : {
             Case{"palette with alpha", {1, 1, 8, PNG_COLOR_TYPE_PALETTE, {1}, palette, {255, 7}}, {7, 40, 50, 60}},
             Case{"two-colour palette",
                  {2, 1, 1, PNG_COLOR_TYPE_PALETTE, {0x40}, palette},
                  {255, 10, 20, 30, 255, 40, 50, 60}},
             Case{"16-bit grey", {1, 1, 16, PNG_COLOR_TYPE_GRAY, {0x12, 0xFF}}, {255, 0x12, 0x12, 0x12}},
             Case{"2-bit grey", {2, 1, 2, PNG_COLOR_TYPE_GRAY, {0x70}}, {255, 85, 85, 85, 255, 255, 255, 255}},
             Case{"grey with alpha", {1, 1, 8, PNG_COLOR_TYPE_GRAY_ALPHA, {9, 8}}, {8, 9, 9, 9}},
             Case{"16-bit colours", {1, 1, 16, PNG_COLOR_TYPE_RGB, {1, 0, 2, 0, 3, 0}}, {255, 1, 2, 3}},
             Case{"two interlaced rows",
                  {1, 2, 8, PNG_COLOR_TYPE_RGB, {1, 2, 3, 4, 5, 6}, {}, {}, true},
                  {255, 4, 5, 6, 255, 1, 2, 3}},
             Case{"made for a brighter screen",
                  {1, 1, 8, PNG_COLOR_TYPE_GRAY, {128}, {}, {}, false, 1.0},
                  {255, 181, 181, 181}},
         }) {
        Image image;
        ASSERT_TRUE(DecodeImageFile(MakePNG(file), image)) << name;
        EXPECT_EQ(PixelsOf(image), pixels) << name;
    }
}

TEST(ImageFile, JPEGOfEveryKindBecomesRGB) {
    const Image picture = RGBPicture(37, 21);
    for (const JPEGKind kind : {JPEGKind::Baseline, JPEGKind::Progressive, JPEGKind::Grey}) {
        Image decoded;
        ASSERT_TRUE(DecodeImageFile(MakeJPEG(picture, kind), decoded));
        ASSERT_EQ(decoded.format, RGB24);
        ASSERT_EQ(decoded.width, 37);
        ASSERT_EQ(decoded.height, 21);
        for (int y = 0; y < 21; ++y)
            for (int x = 0; x < 37; ++x)
                for (int channel = 0; channel < 3; ++channel)
                    ASSERT_NEAR(decoded.Row(y)[x * 3 + channel],
                                picture.Row(y)[x * 3 + (kind == JPEGKind::Grey ? 0 : channel)], 20);
    }
}

TEST(ImageFile, FilesThatAreCutOffAreRefused) {
    const Image picture = RGBPicture(20, 20);
    Bytes png;
    ASSERT_TRUE(ConvertImageToPNGBuffer(picture, png));
    for (const Bytes& file : {png, MakeJPEG(picture), MakeJPEG(picture, JPEGKind::Progressive)})
        for (size_t size = 0; size < file.size(); ++size)
            ASSERT_FALSE(DecodeOverOldPicture({file.begin(), file.begin() + size})) << size << " of " << file.size();
}

TEST(ImageFile, FilesThatLieAboutTheirSizeGetNoMemory) {
    const Image picture = RGBPicture(64, 64);
    Bytes png;
    ASSERT_TRUE(ConvertImageToPNGBuffer(picture, png));
    Bytes jpeg = MakeJPEG(picture);
    const auto frame = std::ranges::search(jpeg, Bytes{0xFF, 0xC0}).begin() - jpeg.begin();
    for (const uint32_t side : {10000u, 10001u, 65500u, 0x7FFFFFFFu, 0xFFFFFFFFu, 0u}) {
        StoreBigEndian(&png[16], side);
        StoreBigEndian(&png[20], side);
        CorrectChecksums(png);
        StoreBigEndian(&jpeg[frame + 5], side << 16 | (side & 0xFFFF));
        const auto refuse = [&](int, int, TextureFormat) {
            ADD_FAILURE() << side;
            return ImageView();
        };
        const ReportedMessages reported;
        EXPECT_FALSE(DecodeImageFile(png, refuse));
        EXPECT_FALSE(DecodeImageFile(jpeg, refuse));
        EXPECT_EQ(reported.messages.size(), 2);
    }
}

TEST(ImageFile, AJPEGThatDrawsItsPictureWithoutEndIsRefused) {
    Bytes file = MakeJPEG(RGBPicture(64, 64), JPEGKind::Progressive);
    const Bytes tables = {0xFF, 0xC4}; // stand between two scans
    const auto scanStart = std::ranges::search(file, Bytes{0xFF, 0xDA}).begin();
    const Bytes scan(scanStart, std::ranges::search(scanStart, file.end(), tables.begin(), tables.end()).begin());
    const auto repeat = [&](int count) {
        const auto place = std::ranges::search(file, Bytes{0xFF, 0xDA}).begin() - file.begin();
        for (int i = 0; i < count; ++i) file.insert(file.begin() + place, scan.begin(), scan.end());
    };
    Image decoded;
    repeat(10);
    EXPECT_TRUE(DecodeImageFile(file, decoded));
    repeat(90);
    const ReportedMessages reported;
    EXPECT_FALSE(DecodeImageFile(file, decoded));
    EXPECT_THAT(reported.messages, ElementsAre(HasSubstr("too many scans")));
}

TEST(ImageFile, DamagedFilesDoNoHarm) {
    const Image picture = RGBPicture(33, 17);
    std::vector<Bytes> sound = {MakeJPEG(picture), MakeJPEG(picture, JPEGKind::Progressive),
                                MakeJPEG(picture, JPEGKind::Grey)};
    const Bytes samples = PixelsOf(picture);
    for (const bool interlaced : {false, true}) {
        // Hardly packed, so that a changed byte is one of the picture's.
        sound.push_back(MakePNG({33, 17, 8, PNG_COLOR_TYPE_RGB, samples, {}, {}, interlaced, 0.45, 0}));
        sound.push_back(
            MakePNG({33, 17, 4, PNG_COLOR_TYPE_PALETTE, samples, std::vector<png_color>(16), {1, 2, 3}, interlaced}));
        sound.push_back(MakePNG({33, 17, 16, PNG_COLOR_TYPE_GRAY, samples, {}, {}, interlaced}));
    }

    constexpr int kCount = 1000;
    const NoHugeAllocations watch;
    int decoded = 0;
    for (int i = 0; i < kCount; ++i) {
        // What decides most stands at the start.
        const Bytes& original = sound[i % sound.size()];
        const auto end = i % 2 ? original.end() : original.begin() + 100;
        const std::string damaged = Damage({original.begin(), end}) + std::string(end, original.end());
        Bytes file(damaged.begin(), damaged.end());
        if (original[0] == 0x89 && i % 7 != 0) CorrectChecksums(file);
        decoded += DecodeOverOldPicture(file);
    }
    EXPECT_GT(decoded, kCount / 20) << "too few got far";
    EXPECT_LT(decoded, kCount);
}
