// Also runs under the thread sanitiser.

#include "Game/Support/JpegEncoder.h"
#include "Game/Support/TextureScaler.h"
#include "Runtime/BaseClasses/ScriptException.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Utilities/File.h"
#include "Tests/Runtime/Graphics/GraphicsTest.h"
#include "Tests/Runtime/Images/ImageFileMaker.h"
#include "Tests/SourceFolder.h"

#include <cmath>
#include <random>

namespace {

std::span<const uint8_t> AsBytes(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

Owned<Texture2D> Paint(int width, int height, const std::function<ColorRGBAf(int x, int y)>& paint) {
    Owned<Texture2D> texture(Texture2D::Create(width, height, TextureFormat::RGB24, false));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) texture->SetPixel(x, y, paint(x, y));
    return texture;
}

Owned<Texture2D> PaintNoise(int width, int height) {
    std::mt19937 random(1);
    const auto channel = [&] { return static_cast<float>(random() % 2); };
    return Paint(width, height, [&](int, int) { return ColorRGBAf{channel(), channel(), channel()}; });
}

Owned<Texture2D> LoadLandscape() {
    std::string file;
    EXPECT_TRUE(ReadWholeFileToString(file, GetSourceFolder() + "/Tests/Game/Levels/Mountain.png"));
    Owned<Texture2D> texture(Texture2D::Create(1, 1));
    EXPECT_TRUE(texture->LoadImage(AsBytes(file)));
    TextureScaler::ScaleBilinear(*texture, 200, 150);
    const std::vector<ColorRGBAf> pixels = texture->GetPixels();
    return Paint(200, 150, [&](int x, int y) { return pixels[y * 200 + x]; });
}

std::string Encode(const Texture2D& texture, float quality) {
    const JpegEncoder encoder(texture, quality);
    while (!encoder.IsDone()) std::this_thread::yield();
    return encoder.GetBytes();
}

/// The peak signal to noise ratio in dB of what the library reads from the file. It must have nothing to warn of.
double MeasureFidelity(std::span<const uint8_t> bytes, const ImageView& original) {
    jpeg_error_mgr errors;
    jpeg_decompress_struct file;
    file.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&file);
    jpeg_mem_src(&file, bytes.data(), bytes.size());
    jpeg_read_header(&file, TRUE);
    jpeg_start_decompress(&file);
    double squaredErrors = 1;
    std::vector<uint8_t> row(file.output_width * 3);
    for (int y = original.height - 1; y >= 0; --y) {
        JSAMPROW start = row.data();
        jpeg_read_scanlines(&file, &start, 1);
        for (size_t i = 0; i < row.size(); ++i) squaredErrors += std::pow(row[i] - original.Row(y)[i], 2);
    }
    jpeg_finish_decompress(&file);
    jpeg_destroy_decompress(&file);
    EXPECT_EQ(errors.num_warnings, 0);
    return 10 * std::log10(255.0 * 255 * row.size() * original.height / squaredErrors);
}

using LevelPicture = GraphicsTest;

} // namespace

TEST_F(LevelPicture, JpegFilesAreAsSmallAndAsGoodAsTheLibrarys) {
    // Noise fills blocks to their last coefficient; the finest ripple has nothing but that, behind a long run of zeros.
    const auto ripple = [](int x, int y) {
        const auto wave = [](int at) { return std::cos((2 * at + 1) * 7 * std::numbers::pi_v<float> / 16); };
        return ColorRGBAf::kWhite * (0.5f + 0.4f * wave(x) * wave(y));
    };
    const Owned<Texture2D> pictures[] = {LoadLandscape(), PaintNoise(61, 35), Paint(16, 16, ripple)};
    for (const Owned<Texture2D>& picture : pictures) {
        for (const int quality : {1, 25, 75, 90}) {
            const ImageView original = picture->GetImageReference();
            const std::string ours = Encode(*picture, quality);
            const std::vector<uint8_t> theirs = MakeJPEG(original, JPEGKind::FullColor, quality);
            const double fidelity = MeasureFidelity(AsBytes(ours), original);
            const double theirFidelity = MeasureFidelity(theirs, original);
            SCOPED_TRACE(testing::Message() << "width " << original.width << ", quality " << quality);
            EXPECT_GT(fidelity, theirFidelity - 1);
            EXPECT_NEAR(ours.size(), theirs.size(), theirs.size() / 10);
        }
    }
}

TEST_F(LevelPicture, QualitiesBeyondTheEndsCountAsTheEnds) {
    const Owned<Texture2D> noise = PaintNoise(24, 24);
    EXPECT_EQ(Encode(*noise, -3), Encode(*noise, 1));
    EXPECT_EQ(Encode(*noise, 150), Encode(*noise, 100));
    EXPECT_GT(MeasureFidelity(AsBytes(Encode(*noise, 100)), noise->GetImageReference()), 48);
}

TEST_F(LevelPicture, AnEncoderOutlivesItsTextureAndMayGoWhileItWorks) {
    const JpegEncoder encoder(*PaintNoise(200, 150), 75);
}

TEST_F(LevelPicture, ScalingSamplesTheRightPlacesInEveryRow) {
    const auto ramp = [](int x, int y) { return ColorRGBAf{x * 4 / 255.0f, y * 4 / 255.0f, 0}; };
    const struct {
        decltype(&TextureScaler::ScalePoint) scale;
        int sourceWidth, sourceHeight, width, height;
        float stepX, stepY;
    } cases[] = {{TextureScaler::ScalePoint, 40, 62, 20, 31, 2, 2},
                 {TextureScaler::ScaleBilinear, 41, 38, 16, 74, 2.5f, 0.5f},
                 {TextureScaler::ScaleBilinear, 1, 1, 3, 2, 0, 0}};
    for (const auto& test : cases) {
        const Owned<Texture2D> texture = Paint(test.sourceWidth, test.sourceHeight, ramp);
        test.scale(*texture, test.width, test.height);
        const std::vector<ColorRGBAf> pixels = texture->GetPixels();
        ASSERT_EQ(std::ssize(pixels), test.width * test.height);
        for (int i = 0; i < std::ssize(pixels); ++i) {
            ASSERT_NEAR(pixels[i].r * 255, i % test.width * test.stepX * 4, 1) << i;
            ASSERT_NEAR(pixels[i].g * 255, i / test.width * test.stepY * 4, 1) << i;
        }
        EXPECT_THROW(test.scale(*texture, 0, 5), ArgumentException);
    }
}
