#include "Benchmarks/Pairs.h"
#include "Runtime/Images/ImageFile.h"
#include "Tests/Runtime/Images/ImageFileMaker.h"

#include <cmath>
#include <cstring>

namespace {

/// Soft colours with a little noise, as a photograph or a painted texture has.
Image MakePicture(int side) {
    Image picture(side, side, TextureFormat::RGB24);
    uint32_t noise = 1;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side * 3; ++x) {
            noise = noise * 1664525 + 1013904223;
            const double wave = std::sin(x * 0.01) + std::cos(y * 0.02 + x % 3);
            picture.Row(y)[x] = static_cast<uint8_t>(128 + 50 * wave + (noise >> 28));
        }
    return picture;
}

// The libraries as a program without damaged files would use them.

void DecodeJPEGAlone(std::span<const uint8_t> bytes, Image& image) {
    jpeg_decompress_struct file;
    jpeg_error_mgr errors;
    file.err = jpeg_std_error(&errors);
    jpeg_create_decompress(&file);
    jpeg_mem_src(&file, bytes.data(), bytes.size());
    jpeg_read_header(&file, TRUE);
    jpeg_start_decompress(&file);
    image = Image(static_cast<int>(file.output_width), static_cast<int>(file.output_height), TextureFormat::RGB24);
    while (file.output_scanline < file.output_height) {
        JSAMPROW row = image.Row(static_cast<int>(file.output_scanline));
        jpeg_read_scanlines(&file, &row, 1);
    }
    jpeg_finish_decompress(&file);
    jpeg_destroy_decompress(&file);
}

void DecodePNGAlone(std::span<const uint8_t> bytes, Image& image) {
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    png_set_read_fn(png, &bytes, [](png_structp from, png_bytep to, size_t size) {
        auto& rest = *static_cast<std::span<const uint8_t>*>(png_get_io_ptr(from));
        std::memcpy(to, rest.data(), size);
        rest = rest.subspan(size);
    });
    png_read_info(png, info);
    png_set_swap_alpha(png);
    png_set_filler(png, 0xFF, PNG_FILLER_BEFORE);
    png_read_update_info(png, info);
    image = Image(static_cast<int>(png_get_image_width(png, info)), static_cast<int>(png_get_image_height(png, info)),
                  TextureFormat::ARGB32);
    for (int y = 0; y < image.height; ++y) png_read_row(png, image.Row(y), nullptr);
    png_read_end(png, nullptr);
    png_destroy_read_struct(&png, &info, nullptr);
}

} // namespace

void BenchmarkImageFiles() {
    for (const int side : {128, 1024}) {
        const Image picture = MakePicture(side);
        const std::vector<uint8_t> jpeg = MakeJPEG(picture);
        std::vector<uint8_t> png;
        ConvertImageToPNGBuffer(picture, png);
        const int repetitions = 1024 / side * (1024 / side);

        Image decoded;
        const auto compare = [&](const char* format, const std::vector<uint8_t>& file,
                                 void (*decodeAlone)(std::span<const uint8_t>, Image&)) {
            const std::string name = std::string(format) + " decoding, " + std::to_string(side) + " x " +
                                     std::to_string(side) + ", " + std::to_string(repetitions) + " times";
            ComparePairs(
                name, 1.15, 21,
                [&] {
                    for (int i = 0; i < repetitions; ++i) DecodeImageFile(file, decoded);
                },
                [&] {
                    for (int i = 0; i < repetitions; ++i) decodeAlone(file, decoded);
                });
        };
        compare("PNG", png, DecodePNGAlone);
        compare("JPEG", jpeg, DecodeJPEGAlone);
    }
}
