#include "Runtime/Images/ImageFile.h"

#include "Runtime/Images/JPEGDecoder.h"
#include "Runtime/Images/PNGCodec.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <array>
#include <utility>

namespace Nuvak {

static bool StartsWith(std::span<const uint8_t> file, std::initializer_list<uint8_t> signature) {
    return file.size() >= signature.size() && std::ranges::equal(file.first(signature.size()), signature);
}

bool DecodeImageFile(std::span<const uint8_t> file, const AllocateImage& allocate) {
    std::string error = "it is neither a PNG nor a JPEG file";
    if (StartsWith(file, {0x89, 'P', 'N', 'G', '\r', '\n', 0x1A, '\n'}))
        error = DecodePNG(file, allocate);
    else if (StartsWith(file, {0xFF, 0xD8}))
        error = DecodeJPEG(file, allocate);
    if (error.empty()) return true;
    ReportMessage("The image can't be read: " + error);
    return false;
}

bool DecodeImageFile(std::span<const uint8_t> file, Image& image) {
    Image decoded;
    const auto allocate = [&](int width, int height, TextureFormat format) -> ImageView {
        return decoded = Image(width, height, format);
    };
    if (!DecodeImageFile(file, allocate)) return false;
    image = std::move(decoded);
    return true;
}

bool ConvertImageToPNGBuffer(const ImageView& image, std::vector<uint8_t>& buffer) {
    const bool opaque = image.format == TextureFormat::RGB24 || image.format == TextureFormat::RGB565;
    const TextureFormat format = opaque ? TextureFormat::RGB24 : TextureFormat::RGBA32;
    if (!image.IsValid()) return false;
    if (image.format == format) return EncodePNG(image, buffer);
    const Image converted(image.width, image.height, format);
    converted.BlitFrom(image);
    return EncodePNG(converted, buffer);
}

bool SaveImageToPNGFile(const ImageView& image, const std::string& path) {
    std::vector<uint8_t> buffer;
    return ConvertImageToPNGBuffer(image, buffer) && WriteBufferToNewFile(buffer.data(), buffer.size(), path);
}

} // namespace Nuvak
