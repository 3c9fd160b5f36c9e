// libjpeg leaves on an error by jumping back to the last setjmp. So the functions that call it hold no object with a
// destructor, and what must be destroyed lives in their caller.
#include "Runtime/Images/JPEGDecoder.h"

#include <array>
#include <csetjmp>
#include <cstdio>

#include <jpeglib.h>

#include <jerror.h>

namespace Nuvak {

namespace {

struct JPEGReader {
    jpeg_decompress_struct file = {};
    jpeg_error_mgr errors = {};
    jpeg_progress_mgr progress = {};
    std::jmp_buf onError;
    std::array<char, JMSG_LENGTH_MAX> error = {};

    JPEGReader() = default;
    JPEGReader(const JPEGReader&) = delete;
    JPEGReader& operator=(const JPEGReader&) = delete;
    ~JPEGReader() { jpeg_destroy_decompress(&file); }
};

[[noreturn]] void Fail(j_common_ptr file) {
    auto& reader = *static_cast<JPEGReader*>(file->client_data);
    file->err->format_message(file, reader.error.data());
    std::longjmp(reader.onError, 1);
}

/// The library fills missing and damaged parts with grey and only warns.
void FailWhenDataIsMissing(j_common_ptr file, int level) {
    if (level >= 0) return;
    switch (file->err->msg_code) {
    case JWRN_JPEG_EOF:
    case JWRN_HIT_MARKER:
    case JWRN_HUFF_BAD_CODE:
    case JWRN_MUST_RESYNC: Fail(file);
    }
}

/// A progressive file refines the whole picture scan by scan. Real ones have some ten; a scan that says nothing takes
/// 30 bytes, and as long as any other.
void FailAfterTooManyScans(j_common_ptr file) {
    constexpr int kMostScans = 64;
    if (reinterpret_cast<j_decompress_ptr>(file)->input_scan_number <= kMostScans) return;
    auto& reader = *static_cast<JPEGReader*>(file->client_data);
    reader.error = {"it has too many scans"};
    std::longjmp(reader.onError, 1);
}

bool ReadHeader(JPEGReader& reader, std::span<const uint8_t> data) {
    if (setjmp(reader.onError)) return false;
    reader.file.err = jpeg_std_error(&reader.errors);
    reader.errors.error_exit = Fail;
    reader.errors.emit_message = FailWhenDataIsMissing;
    reader.file.client_data = &reader;
    jpeg_create_decompress(&reader.file);
    reader.progress.progress_monitor = FailAfterTooManyScans;
    reader.file.progress = &reader.progress;
    jpeg_mem_src(&reader.file, data.data(), data.size());
    jpeg_read_header(&reader.file, TRUE);
    return true;
}

bool ReadPixels(JPEGReader& reader, const ImageView& image) {
    if (setjmp(reader.onError)) return false;
    reader.file.out_color_space = JCS_RGB;
    jpeg_start_decompress(&reader.file);
    while (reader.file.output_scanline < reader.file.output_height) {
        JSAMPROW row = image.Row(image.height - 1 - static_cast<int>(reader.file.output_scanline));
        jpeg_read_scanlines(&reader.file, &row, 1);
    }
    jpeg_finish_decompress(&reader.file);
    return true;
}

} // namespace

std::string DecodeJPEG(std::span<const uint8_t> data, const AllocateImage& allocate) {
    JPEGReader reader;
    if (!ReadHeader(reader, data)) return reader.error.data();
    const jpeg_decompress_struct& file = reader.file;
    if (file.num_components != 1 && file.num_components != 3) return "it is neither grey nor in three colours";
    if (file.arith_code) return "it uses arithmetic coding";

    // Every 8 x 8 pixels take one bit at least.
    if (file.image_width > kMaxImageSide || file.image_height > kMaxImageSide ||
        static_cast<size_t>(file.image_width) * file.image_height / 64 > data.size() * 8)
        return "its size is too large";
    const ImageView image =
        allocate(static_cast<int>(file.image_width), static_cast<int>(file.image_height), TextureFormat::RGB24);
    if (!image.IsValid()) return "it is too large";
    return ReadPixels(reader, image) ? "" : reader.error.data();
}

} // namespace Nuvak
