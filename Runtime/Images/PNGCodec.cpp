// libpng leaves on an error by jumping back to the last setjmp. So the functions that call it hold no object with a
// destructor, and what must be destroyed lives in their caller.
#include "Runtime/Images/PNGCodec.h"

#include <algorithm>
#include <array>
#include <csetjmp>
#include <cstdio>
#include <cstring>

#include <png.h>

namespace Nuvak {

namespace {

/// The first error of a file.
using ErrorText = std::array<char, 200>;

[[noreturn]] void Fail(png_structp png, png_const_charp message) {
    std::snprintf(static_cast<ErrorText*>(png_get_error_ptr(png))->data(), ErrorText().size(), "%s", message);
    png_longjmp(png, 1);
}

void IgnoreWarning(png_structp, png_const_charp) {}

struct PNGReader {
    ErrorText error = {};
    std::span<const uint8_t> rest;
    int passes = 1;
    png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, &error, Fail, IgnoreWarning);
    png_infop info = png ? png_create_info_struct(png) : nullptr;

    explicit PNGReader(std::span<const uint8_t> data) : rest(data) {}
    PNGReader(const PNGReader&) = delete;
    PNGReader& operator=(const PNGReader&) = delete;
    ~PNGReader() { png_destroy_read_struct(&png, &info, nullptr); }
};

void Read(png_structp png, png_bytep to, size_t bytes) {
    auto& reader = *static_cast<PNGReader*>(png_get_io_ptr(png));
    if (bytes > reader.rest.size()) png_error(png, "the file ends too early");
    std::memcpy(to, reader.rest.data(), bytes);
    reader.rest = reader.rest.subspan(bytes);
}

bool ReadHeader(PNGReader& reader) {
    if (setjmp(png_jmpbuf(reader.png))) return false;
    png_set_read_fn(reader.png, &reader, Read);
    png_set_user_limits(reader.png, kMaxImageSide, kMaxImageSide);
    // Texts and profiles may unpack to any size. Of what isn't needed to decode, only the gamma counts.
    png_set_keep_unknown_chunks(reader.png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
    png_set_keep_unknown_chunks(reader.png, PNG_HANDLE_CHUNK_AS_DEFAULT,
                                reinterpret_cast<png_const_bytep>("gAMA\0sRGB"), 2);
    png_read_info(reader.png, reader.info);
    return true;
}

/// As bytes of alpha, red, green and blue.
bool ReadPixels(PNGReader& reader, const ImageView& image, PNGGamma gamma) {
    png_structp png = reader.png;
    if (setjmp(png_jmpbuf(png))) return false;
    png_set_strip_16(png);
    png_set_packing(png);
    png_set_expand(png);
    png_set_gray_to_rgb(png);
    png_set_swap_alpha(png);
    png_set_filler(png, 0xFF, PNG_FILLER_BEFORE);
    double fileGamma;
    if (gamma == PNGGamma::Apply && png_get_gAMA(png, reader.info, &fileGamma)) png_set_gamma(png, 2.0, fileGamma);
    reader.passes = png_set_interlace_handling(png);
    png_read_update_info(png, reader.info);
    if (png_get_rowbytes(png, reader.info) != static_cast<size_t>(image.width) * 4)
        png_error(png, "its colours are of an unknown kind");

    for (int pass = 0; pass < reader.passes; ++pass)
        for (int y = image.height - 1; y >= 0; --y) png_read_row(png, image.Row(y), nullptr);
    png_read_end(png, nullptr);
    return true;
}

struct PNGWriter {
    ErrorText error = {};
    std::vector<uint8_t>& buffer;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, &error, Fail, IgnoreWarning);
    png_infop info = png ? png_create_info_struct(png) : nullptr;

    explicit PNGWriter(std::vector<uint8_t>& buffer) : buffer(buffer) {}
    PNGWriter(const PNGWriter&) = delete;
    PNGWriter& operator=(const PNGWriter&) = delete;
    ~PNGWriter() { png_destroy_write_struct(&png, &info); }
};

void Write(png_structp png, png_bytep from, size_t bytes) noexcept {
    auto& buffer = static_cast<PNGWriter*>(png_get_io_ptr(png))->buffer;
    buffer.insert(buffer.end(), from, from + bytes);
}

bool WriteImage(PNGWriter& writer, const ImageView& image) {
    if (setjmp(png_jmpbuf(writer.png))) return false;
    png_set_write_fn(writer.png, &writer, Write, nullptr);
    png_set_compression_level(writer.png, 1);
    png_set_IHDR(writer.png, writer.info, image.width, image.height, 8,
                 image.format == TextureFormat::RGB24 ? PNG_COLOR_TYPE_RGB : PNG_COLOR_TYPE_RGBA, PNG_INTERLACE_NONE,
                 PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_write_info(writer.png, writer.info);
    for (int y = image.height - 1; y >= 0; --y) png_write_row(writer.png, image.Row(y));
    png_write_end(writer.png, writer.info);
    return true;
}

} // namespace

std::string DecodePNG(std::span<const uint8_t> file, const AllocateImage& allocate, PNGGamma gamma) {
    PNGReader reader(file);
    if (!reader.info) return "out of memory";
    if (!ReadHeader(reader)) return reader.error.data();

    // Packed data grows 1032 times at most.
    const size_t width = png_get_image_width(reader.png, reader.info);
    const size_t height = png_get_image_height(reader.png, reader.info);
    if (png_get_rowbytes(reader.png, reader.info) * height / 1032 > file.size()) return "its size is too large";
    const ImageView image = allocate(static_cast<int>(width), static_cast<int>(height), TextureFormat::ARGB32);
    if (!image.IsValid()) return "it is too large";
    return ReadPixels(reader, image, gamma) ? "" : reader.error.data();
}

bool EncodePNG(const ImageView& image, std::vector<uint8_t>& buffer) {
    buffer.clear();
    PNGWriter writer(buffer);
    return writer.info && WriteImage(writer, image);
}

} // namespace Nuvak
