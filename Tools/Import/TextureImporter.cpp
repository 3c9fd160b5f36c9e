// Pictures: PNG, JPEG, and SVG at the size that its root element gives. A texture has mip maps unless it stands in a
// folder of skins, and alpha only when it needs it. The text beside the file may say otherwise:
// `Texture2D: {m_MipMap: false, m_TextureFormat: Alpha8}`.

#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Images/JPEGDecoder.h"
#include "Runtime/Images/PNGCodec.h"
#include "Runtime/Serialize/EnumNames.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/Import/Importers.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <memory>

namespace Nuvak {

namespace {

constexpr int kLongestLargeForm = 2048; ///< one that covers a whole window would take more than all others together

/// Of an image in RGBA32.
std::span<ColorRGBA32> GetPixels(const Image& image) {
    return {reinterpret_cast<ColorRGBA32*>(image.pixels), static_cast<size_t>(image.width * image.height)};
}

/// The GUI shows pictures in their own size. With mip maps they would blur where the quality leaves out the largest.
bool HasMipMap(const ImportedFile& file) {
    const TextNode* const text = FindAssetField(file.text, "Texture2D", "m_MipMap");
    const std::string path = "/" + file.assetPath;
    const bool isOfSkin = path.find("/Skins/") != path.npos || path.find("/GameSkin/") != path.npos;
    return text ? text->scalar != "false" : !isOfSkin;
}

Texture2D* MakeTexture(const Image& image, const ImportedFile& file) {
    const bool isOpaque = std::ranges::all_of(GetPixels(image), [](ColorRGBA32 pixel) { return pixel.a == 255; });
    TextureFormat format = isOpaque ? TextureFormat::RGB24 : TextureFormat::RGBA32;
    if (const TextNode* const text = FindAssetField(file.text, "Texture2D", "m_TextureFormat")) {
        const std::vector<EnumName> names = ListEnumNames<TextureFormat>();
        const auto named = std::ranges::find(names, text->scalar, &EnumName::name);
        format = static_cast<TextureFormat>(named == names.end() ? ParseInt(text->scalar) : named->value);
        if (!IsImageFormat(format) || format == TextureFormat::ARGBFloat)
            throw RecipeMistake{*text, "Expected an m_TextureFormat of Alpha8, ARGB4444, RGB24, RGBA32, ARGB32 or "
                                       "RGB565, found '" +
                                           text->scalar + "'."};
    }

    auto* const texture = CreateObject<Texture2D>();
    texture->InitTexture(image.width, image.height, format, HasMipMap(file));
    texture->GetImageReference().BlitFrom(image);
    texture->RebuildMipMap();
    texture->SetReadable(false);
    return texture;
}

Texture2D* DecodeTexture(const ImportedFile& file, const std::string& kind,
                         std::string (*decode)(std::span<const uint8_t>, const AllocateImage&)) {
    Image image;
    const auto allocate = [&](int width, int height, TextureFormat format) -> ImageView {
        return image = Image(width, height, format);
    };
    const std::span bytes(reinterpret_cast<const uint8_t*>(file.bytes.data()), file.bytes.size());
    if (const std::string error = decode(bytes, allocate); !error.empty())
        throw ImportError("This " + kind + " file is damaged: " + error);
    image.ReformatImage(image.width, image.height, TextureFormat::RGBA32);
    return MakeTexture(image, file);
}

/// Gives each clear pixel the colour of the nearest one that shows. Filtering would draw dark edges otherwise.
void SpreadColors(const Image& image) {
    const std::span<ColorRGBA32> pixels = GetPixels(image);
    const auto width = static_cast<size_t>(image.width);
    std::vector<bool> hasColor(pixels.size());
    std::vector<size_t> queue;
    for (size_t i = 0; i < pixels.size(); ++i)
        if ((hasColor[i] = pixels[i].a != 0)) queue.push_back(i);
    for (size_t next = 0; next < queue.size(); ++next) {
        const size_t i = queue[next], x = i % width;
        for (const size_t neighbour : {x > 0 ? i - 1 : i, x + 1 < width ? i + 1 : i, i - width, i + width}) {
            if (neighbour >= pixels.size() || hasColor[neighbour]) continue;
            hasColor[neighbour] = true;
            pixels[neighbour] = {pixels[i].r, pixels[i].g, pixels[i].b, 0};
            queue.push_back(neighbour);
        }
    }
}

/// Cairo's pixels are words 0xAARRGGBB with the colour multiplied by the alpha.
ColorRGBA32 FromCairo(uint32_t word) {
    const uint32_t alpha = word >> 24;
    const auto channel = [&](int shift) {
        return static_cast<uint8_t>(alpha ? ((word >> shift & 0xFF) * 255 + alpha / 2) / alpha : 0);
    };
    return {channel(16), channel(8), channel(0), static_cast<uint8_t>(alpha)};
}

/// The library's texts read "... on line 3 column 8 of data: what is wrong".
[[noreturn]] void FailWith(GError* error) {
    std::string message = error ? error->message : "it can't be drawn";
    g_clear_error(&error);
    int line = 0;
    const size_t place = message.find(" on line "), reason = message.find(": ", place);
    if (reason != message.npos) {
        line = ParseInt(message.substr(place + std::size(" on line")));
        message.erase(0, reason + 2);
    }
    throw ImportError("This SVG file is damaged: " + message.substr(0, message.find('\n')), line);
}

} // namespace

std::vector<Object*> ImportJPEG(const ImportedFile& file) { return {DecodeTexture(file, "JPEG", DecodeJPEG)}; }

std::vector<Object*> ImportPNG(const ImportedFile& file) {
    const auto decode = [](std::span<const uint8_t> bytes, const AllocateImage& allocate) {
        return DecodePNG(bytes, allocate, PNGGamma::Ignore);
    };
    return {DecodeTexture(file, "PNG", decode)};
}

std::vector<Object*> ImportSVG(const ImportedFile& file) {
    // Read from memory, a picture has no folder and can't take in other files.
    GError* error = nullptr;
    const std::unique_ptr<RsvgHandle, decltype(&g_object_unref)> svg(
        rsvg_handle_new_from_data(reinterpret_cast<const guint8*>(file.bytes.data()), file.bytes.size(), &error),
        &g_object_unref);
    if (!svg) FailWith(error);
    rsvg_handle_set_dpi(svg.get(), 96);
    double width = 0, height = 0;
    rsvg_handle_get_intrinsic_size_in_pixels(svg.get(), &width, &height);
    const int longest = file.scale == 1 ? kMaxImageSide : kLongestLargeForm / file.scale;
    if (!(width >= 1 && width <= longest && height >= 1 && height <= longest))
        throw ImportError(FormatString("Expected <svg width=... height=...> with 1 to %d pixels each.", kMaxImageSide));

    const Image image(static_cast<int>(std::round(width)) * file.scale,
                      static_cast<int>(std::round(height)) * file.scale, TextureFormat::RGBA32);
    cairo_surface_t* const surface = cairo_image_surface_create_for_data(image.pixels, CAIRO_FORMAT_ARGB32, image.width,
                                                                         image.height, image.rowBytes);
    cairo_t* const context = cairo_create(surface);
    const RsvgRectangle viewport{0, 0, static_cast<double>(image.width), static_cast<double>(image.height)};
    const bool isDrawn = rsvg_handle_render_document(svg.get(), context, &viewport, &error);
    cairo_destroy(context);
    cairo_surface_destroy(surface);
    if (!isDrawn) FailWith(error);

    for (ColorRGBA32& pixel : GetPixels(image)) pixel = FromCairo(std::bit_cast<uint32_t>(pixel));
    image.FlipImageY();
    SpreadColors(image);
    return {MakeTexture(image, file)};
}

} // namespace Nuvak
