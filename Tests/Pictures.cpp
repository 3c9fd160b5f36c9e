#include "Tests/Pictures.h"

#include "Runtime/GfxDevice/GL.h"
#include "Runtime/Images/ImageFile.h"
#include "Tests/SourceFolder.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

namespace Nuvak {
inline namespace Tests {

Image ReadPicture(int width, int height) {
    Image picture(width, height, TextureFormat::RGBA32);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glReadPixels(0, 0, width, height, GL_RGBA, GL_UNSIGNED_BYTE, picture.pixels);
    return picture;
}

double ShareOfDifferentPixels(const ImageView& a, const ImageView& b, int tolerance) {
    if (a.width != b.width || a.height != b.height || a.format != b.format) return 1;
    const int bytesPerPixel = GetBytesPerPixel(a.format);
    int different = 0;
    for (int y = 0; y < a.height; ++y)
        for (int x = 0; x < a.width; ++x)
            for (int byte = x * bytesPerPixel; byte < (x + 1) * bytesPerPixel; ++byte)
                if (std::abs(a.Row(y)[byte] - b.Row(y)[byte]) > tolerance) {
                    ++different;
                    break;
                }
    return static_cast<double>(different) / (a.width * a.height);
}

void ExpectPicture(const Image& picture, const std::string& referencePath) {
    std::ifstream file(std::filesystem::path(GetSourceFolder()) / referencePath, std::ios::binary);
    const std::vector<char> bytes(std::istreambuf_iterator<char>(file), {});
    Image reference;
    DecodeImageFile({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()}, reference);
    reference.ReformatImage(reference.width, reference.height, picture.format);
    const double different = ShareOfDifferentPixels(picture, reference, 6);
    if (different <= 0.002) return;

    const auto drawn = std::filesystem::temp_directory_path() / std::filesystem::path(referencePath).filename();
    SaveImageToPNGFile(picture, drawn);
    ADD_FAILURE() << different * 100 << "% of the pixels differ from " << referencePath << ". See " << drawn;
}

} // namespace Tests
} // namespace Nuvak
