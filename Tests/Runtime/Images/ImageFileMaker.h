// PNG and JPEG files of every kind that the decoders must read, written with the libraries.
#pragma once

#include "Runtime/Images/Image.h"

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include <jpeglib.h>
#include <png.h>

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

enum class JPEGKind { Baseline, Progressive, Grey, FullColor };

/// `picture` is RGB24. A grey file shows its red. Only a file in full colour has a colour for each pixel.
inline std::vector<uint8_t> MakeJPEG(const ImageView& picture, JPEGKind kind = JPEGKind::Baseline, int quality = 90) {
    jpeg_error_mgr errors;
    jpeg_compress_struct file;
    file.err = jpeg_std_error(&errors);
    jpeg_create_compress(&file);
    unsigned char* data = nullptr;
    unsigned long size = 0;
    jpeg_mem_dest(&file, &data, &size);
    file.image_width = picture.width;
    file.image_height = picture.height;
    file.input_components = kind == JPEGKind::Grey ? 1 : 3;
    file.in_color_space = kind == JPEGKind::Grey ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&file);
    jpeg_set_quality(&file, quality, TRUE);
    if (kind == JPEGKind::FullColor) file.comp_info[0].h_samp_factor = file.comp_info[0].v_samp_factor = 1;
    if (kind == JPEGKind::Progressive) jpeg_simple_progression(&file);
    jpeg_start_compress(&file, TRUE);
    for (int y = picture.height - 1; y >= 0; --y) {
        std::vector<uint8_t> row(picture.Row(y), picture.Row(y) + picture.width * 3);
        if (kind == JPEGKind::Grey)
            for (int x = 0; x < picture.width; ++x) row[x] = row[x * 3];
        JSAMPROW rowStart = row.data();
        jpeg_write_scanlines(&file, &rowStart, 1);
    }
    jpeg_finish_compress(&file);
    jpeg_destroy_compress(&file);
    std::vector<uint8_t> bytes(data, data + size);
    std::free(data);
    return bytes;
}

/// A PNG file of any colour type and depth. `rows` holds its samples from the top, packed as the file wants them.
struct PNGDescription {
    int width, height, depth, colorType;
    std::vector<uint8_t> samples;
    std::vector<png_color> palette = {};
    std::vector<uint8_t> paletteAlpha = {};
    bool interlaced = false;
    double gamma = 0;
    int compression = 6;
};

inline std::vector<uint8_t> MakePNG(const PNGDescription& file) {
    std::vector<uint8_t> bytes;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    const auto write = [](png_structp to, png_bytep data, size_t size) {
        auto& output = *static_cast<std::vector<uint8_t>*>(png_get_io_ptr(to));
        output.insert(output.end(), data, data + size);
    };
    png_set_write_fn(png, &bytes, write, nullptr);
    png_set_compression_level(png, file.compression);
    png_set_IHDR(png, info, file.width, file.height, file.depth, file.colorType,
                 file.interlaced ? PNG_INTERLACE_ADAM7 : PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    if (!file.palette.empty()) png_set_PLTE(png, info, file.palette.data(), static_cast<int>(file.palette.size()));
    if (!file.paletteAlpha.empty())
        png_set_tRNS(png, info, file.paletteAlpha.data(), static_cast<int>(file.paletteAlpha.size()), nullptr);
    if (file.gamma > 0) png_set_gAMA(png, info, file.gamma);
    png_write_info(png, info);
    const size_t rowBytes = png_get_rowbytes(png, info);
    std::vector<uint8_t> samples = file.samples;
    std::vector<png_bytep> rows;
    for (int y = 0; y < file.height; ++y) rows.push_back(&samples[y * rowBytes]);
    png_write_image(png, rows.data());
    png_write_end(png, info);
    png_destroy_write_struct(&png, &info);
    return bytes;
}

} // namespace Tests
} // namespace Nuvak
