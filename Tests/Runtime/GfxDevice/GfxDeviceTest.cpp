#include "Runtime/GfxDevice/GfxDevice.h"

#include "Runtime/GfxDevice/BatchCopy.h"
#include "Runtime/GfxDevice/GL.h"
#include "Runtime/GfxDevice/GLExtensions.h"
#include "Runtime/Images/Image.h"
#include "Tests/OffscreenWindow.h"
#include "Tests/ReportedMessages.h"

#include <gmock/gmock.h>

#include <cstring>

using testing::ElementsAre;

namespace {

class GfxDeviceTest : public testing::Test {
protected:
    static constexpr int kSize = 32;

    GfxDeviceTest() {
        InitializeGfxDevice();
        GetGfxDevice().SetViewport({0, 0, kSize, kSize});
        GetGfxDevice().SetBlendState(GfxDevice::CreateBlendState({}), 0);
        GetGfxDevice().SetDepthState(GfxDevice::CreateDepthState({.write = true, .function = kCompareDisabled}));
        GetGfxDevice().SetRasterState(GfxDevice::CreateRasterState({.cullMode = kCullOff}));
        GetGfxDevice().Clear(kClearAllBuffers, ColorRGBAf::kBlack);
    }

    /// Fills the target.
    void DrawQuad() {
        GfxDevice& device = GetGfxDevice();
        device.ImmediateBegin(kImmediateQuads);
        for (const Vector2f corner : {Vector2f{0, 0}, Vector2f{0, 1}, Vector2f{1, 1}, Vector2f{1, 0}}) {
            device.ImmediateTexCoordAll(corner.x, corner.y);
            device.ImmediateVertex(corner.x * 2 - 1, corner.y * 2 - 1, 0);
        }
        device.ImmediateEnd();
    }

    uint32_t ColorOfTexture(int textureID) {
        const TextureStage stage = {.textureID = textureID};
        GetGfxDevice().SetTextureCombiners({&stage, 1});
        DrawQuad();
        GetGfxDevice().SetTextureCombiners({});
        return ReadPixel(kSize / 2, kSize / 2);
    }

    const OffscreenWindow m_Window{kSize, kSize};
};

/// A whole mip chain of 8 x 8 pixels, each level in a colour of its own.
std::vector<uint8_t> MakeColoredLevels() {
    std::vector<uint8_t> pixels;
    int side = 8;
    for (const ColorRGBA32 color :
         {ColorRGBA32{255, 0, 0, 255}, {0, 255, 0, 255}, {0, 0, 255, 255}, {255, 255, 0, 255}}) {
        for (int i = 0; i < side * side; ++i) pixels.insert(pixels.end(), {color.r, color.g, color.b, color.a});
        side /= 2;
    }
    return pixels;
}

} // namespace

TEST_F(GfxDeviceTest, BlendsOnlyAsGLCan) {
    const BlendStateDesc half = {.sourceColor = kBlendSourceAlpha, .destinationColor = kBlendOneMinusSourceAlpha};
    EXPECT_EQ(GfxDevice::CreateBlendState(half), GfxDevice::CreateBlendState(half));
    BlendStateDesc toMask = half;
    toMask.alphaToMask = true;
    EXPECT_NE(GfxDevice::CreateBlendState(half), GfxDevice::CreateBlendState(toMask));

    ReportedMessages reported;
    const auto colorWith = [&](const BlendStateDesc& desc) {
        GetGfxDevice().Clear(kClearColorBuffer, {0, 0, 1, 1});
        GetGfxDevice().SetBlendState(GfxDevice::CreateBlendState(desc), 0);
        GetGfxDevice().SetColor({1, 0, 0, 0.5f});
        DrawQuad();
        return ReadPixel(0, 0) >> 8;
    };
    EXPECT_EQ(colorWith(half) & 0xF000F0, 0x700080u & 0xF000F0) << std::hex << colorWith(half);
    EXPECT_TRUE(reported.messages.empty());
    EXPECT_EQ(colorWith({.sourceColor = kBlendSourceColor, .destinationColor = kBlendOne}), 0xFF0000u);
    EXPECT_EQ(colorWith({.sourceColor = kBlendOne, .destinationColor = kBlendDestinationColor}), 0xFF0000u);
    EXPECT_THAT(reported.messages, ElementsAre("Blend mode not supported by OpenGLES! Check source factor",
                                               "Blend mode not supported by OpenGLES! Check destination factor"));
}

TEST_F(GfxDeviceTest, SetsEverythingAnewAfterOthersCalledGL) {
    const DepthState* never = GfxDevice::CreateDepthState({.write = true, .function = kCompareNever});
    GetGfxDevice().SetDepthState(never);
    glDisable(GL_DEPTH_TEST);
    GetGfxDevice().InvalidateState();
    GetGfxDevice().SetViewport({0, 0, kSize, kSize});
    GetGfxDevice().SetDepthState(never);
    GetGfxDevice().SetColor(ColorRGBAf::kWhite);
    DrawQuad();
    EXPECT_EQ(ReadPixel(0, 0), 0x000000FFu);
}

TEST_F(GfxDeviceTest, KeepsItsColorAfterVerticesWithTheirOwn) {
    GfxDevice& device = GetGfxDevice();
    VertexChannelBindings bindings;
    bindings.Bind(kChannelVertex, kInputVertex);
    bindings.Bind(kChannelColor, kInputColor);
    struct Vertex {
        Vector3f position;
        ColorRGBA32 color;
    };
    constexpr ColorRGBA32 kBlue = {0, 0, 255, 255};
    constexpr Vertex kColored[] = {{{-1, -1, 0}, kBlue}, {{-1, 3, 0}, kBlue}, {{3, -1, 0}, kBlue}};
    constexpr Vector3f kPlain[] = {{-1, -1, 0}, {-1, 3, 0}, {3, -1, 0}};
    const auto colorOf = [&](const void* vertices, uint32_t channels) {
        device.SetColor({1, 0, 0, 1});
        device.DrawVertices({channels, 0, static_cast<const std::byte*>(vertices)}, bindings, kImmediateTriangles, 3);
        return ReadPixel(0, 0);
    };
    EXPECT_EQ(colorOf(kColored, ChannelMask(kChannelVertex, kChannelColor)), 0x0000FFFFu);
    glColor4f(0, 1, 0, 1); // GL leaves open what the current colour is now
    EXPECT_EQ(colorOf(kPlain, ChannelMask(kChannelVertex)), 0xFF0000FFu);
}

TEST_F(GfxDeviceTest, TakesTexturesOfAllKinds) {
    // Four equal pixels, or a block of sixteen.
    const struct {
        TextureFormat format;
        std::vector<uint8_t> pixels;
        uint32_t color;
    } cases[] = {
        {TextureFormat::RGBA32, {0x10, 0x20, 0x30, 0x40}, 0x10203040},
        {TextureFormat::ARGB32, {0x40, 0x10, 0x20, 0x30}, 0x10203040},
        {TextureFormat::RGB24, {0x10, 0x20, 0x30}, 0x102030FF},
        {TextureFormat::ARGB4444, {0x23, 0xF1}, 0x112233FF},
        {TextureFormat::RGB565, {0x00, 0xF8}, 0xFF0000FF},
        {TextureFormat::DXT1, {0x00, 0xF8, 0x00, 0xF8, 0, 0, 0, 0}, 0xFF0000FF},
        {TextureFormat::DXT5, {0x80, 0x80, 0, 0, 0, 0, 0, 0, 0x00, 0xF8, 0x00, 0xF8, 0, 0, 0, 0}, 0xFF000080},
        {TextureFormat::Format13, std::vector<uint8_t>(16), 0x808080FF},
    };
    for (const auto& [format, pixels, color] : cases) {
        const int side = IsCompressedTextureFormat(format) ? 4 : 2;
        std::vector<uint8_t> all;
        while (all.size() < CalculateImageSize(side, side, format)) all.insert(all.end(), pixels.begin(), pixels.end());
        const int textureID = GfxDevice::CreateTextureID();
        GetGfxDevice().UploadTexture2D(textureID, all, side, side, format, 1);
        GetGfxDevice().SetTextureParams(textureID, kFilterPoint, kWrapClamp, 1, false);
        EXPECT_EQ(ColorOfTexture(textureID), color) << "format " << static_cast<int>(format);
        GetGfxDevice().DeleteTexture(textureID);
        EXPECT_FALSE(GetGfxDevice().TextureExists(textureID));
    }
}

TEST_F(GfxDeviceTest, LeavesOutTheFirstLevelsOfATexture) {
    const int textureID = GfxDevice::CreateTextureID();
    const auto colorWith = [&](int skippedLevels) {
        GetGfxDevice().UploadTexture2D(textureID, MakeColoredLevels(), 8, 8, TextureFormat::RGBA32, 4, skippedLevels);
        GetGfxDevice().SetTextureParams(textureID, kFilterPoint, kWrapClamp, 1, true);
        return ColorOfTexture(textureID);
    };
    EXPECT_EQ(colorWith(0), 0xFF0000FFu);
    EXPECT_EQ(colorWith(2), 0x0000FFFFu);
    EXPECT_EQ(colorWith(20), 0xFFFF00FFu) << "the last level always stays";
    const GraphicsCaps caps = gGraphicsCaps;
    gGraphicsCaps.maxTextureSize = 4;
    EXPECT_EQ(colorWith(0), 0x00FF00FFu) << "as do those that are small enough for GL";
    gGraphicsCaps = caps;
}

TEST_F(GfxDeviceTest, ReplacesAPartOfATexture) {
    const int textureID = GfxDevice::CreateTextureID();
    const std::vector<uint8_t> blue = {0xFF, 0, 0, 0xFF};
    GetGfxDevice().UploadTexture2D(textureID, MakeColoredLevels(), 8, 8, TextureFormat::RGBA32, 1);
    GetGfxDevice().SetTextureParams(textureID, kFilterPoint, kWrapClamp, 1, false);
    GetGfxDevice().UploadTextureSubData2D(textureID, blue, 0, {4, 4, 1, 1}, TextureFormat::ARGB32);
    EXPECT_EQ(ColorOfTexture(textureID), 0x0000FFFFu);
    EXPECT_EQ(ReadPixel(0, 0), 0xFF0000FFu);
}

TEST_F(GfxDeviceTest, DrawsIntoSurfacesAndBackIntoTheWindow) {
    GfxDevice& device = GetGfxDevice();
    auto color = device.CreateRenderColorSurface(GfxDevice::CreateTextureID(), 20, 10, kRenderTextureARGB32);
    auto depth = device.CreateRenderDepthSurface(20, 10, kDepthBuffer24);
    ASSERT_TRUE(color && depth);
    EXPECT_EQ(device.CreateRenderColorSurface(GfxDevice::CreateTextureID(), 8, 8, kRenderTextureDepth), nullptr);
    EXPECT_EQ(device.GetStats().renderTextureBytes, 20 * 10 * (4 + 4));

    EXPECT_TRUE(device.SetRenderTargets(color.get(), depth.get()));
    EXPECT_FALSE(device.SetRenderTargets(color.get(), depth.get()));
    device.Clear(kClearAllBuffers, {0, 1, 0, 1});
    device.SetRenderTargets(nullptr, nullptr);
    EXPECT_EQ(ReadPixel(0, 0), 0x000000FFu);
    EXPECT_EQ(ColorOfTexture(color->textureID), 0x00FF00FFu);

    device.SetRenderTargets(color.get(), depth.get());
    ReportedMessages reported;
    device.DestroyRenderSurface(color);
    device.DestroyRenderSurface(depth);
    EXPECT_THAT(reported.messages,
                ElementsAre("RenderTexture warning: Destroying active render texture. Switching to main context."));
    EXPECT_EQ(ReadPixel(kSize - 1, kSize - 1), 0x00FF00FFu) << "the window's";
    EXPECT_EQ(device.GetStats().renderTextureBytes, 0);
    EXPECT_EQ(device.GetViewport().width, kSize) << "whoever is drawing can go on";
}

TEST_F(GfxDeviceTest, ReadsBackIntoAPartOfAnImage) {
    GetGfxDevice().Clear(kClearColorBuffer, {1, 0, 0.2f, 1});
    for (const auto& [format, pixel] : std::initializer_list<std::pair<TextureFormat, std::vector<uint8_t>>>{
             {TextureFormat::RGBA32, {255, 0, 51, 255}},
             {TextureFormat::ARGB32, {255, 255, 0, 51}},
             {TextureFormat::RGB24, {255, 0, 51}},
             {TextureFormat::Alpha8, {255}}}) {
        const Image image(4, 4, format);
        ASSERT_TRUE(GetGfxDevice().ReadbackImage(image, {0, 0, 2, 1}, 1, 2));
        std::vector<uint8_t> row(pixel.size());
        row.insert(row.end(), pixel.begin(), pixel.end());
        row.insert(row.end(), pixel.begin(), pixel.end());
        row.resize(pixel.size() * 4);
        EXPECT_EQ(std::memcmp(image.Row(2), row.data(), row.size()), 0) << "format " << static_cast<int>(format);
        EXPECT_TRUE(std::all_of(image.Row(3), image.Row(3) + row.size(), [](uint8_t byte) { return byte == 0; }));
    }
    EXPECT_FALSE(GetGfxDevice().ReadbackImage(Image(4, 4, TextureFormat::ARGB4444), {0, 0, 1, 1}, 0, 0));
}

TEST_F(GfxDeviceTest, DrawsMoreQuadsThanIndicesReach) {
    constexpr int kQuads = 20000;
    DynamicVBO& buffer = GetGfxDevice().GetDynamicVBO();
    VertexChannelBindings bindings;
    bindings.Bind(kChannelVertex, kInputVertex);
    GetGfxDevice().SetColor(ColorRGBAf::kWhite);

    // Only the last one has an area.
    const VertexChunk chunk = buffer.GetChunk(ChannelMask(kChannelVertex), kQuads * 4, 0, kChunkQuads);
    auto* vertices = static_cast<Vector3f*>(chunk.vertices);
    std::fill_n(vertices, kQuads * 4, Vector3f::kZero);
    const Vector3f corners[] = {{-1, -1, 0}, {-1, 1, 0}, {1, 1, 0}, {1, -1, 0}};
    std::ranges::copy(corners, vertices + (kQuads - 1) * 4);

    buffer.ReleaseChunk(0, 0);
    buffer.DrawChunk(bindings, 0);
    EXPECT_EQ(GetGfxDevice().GetStats().drawCalls, 0);
    buffer.ReleaseChunk(kQuads * 4, 0);
    buffer.DrawChunk(bindings, kQuads * 2);
    EXPECT_EQ(GetGfxDevice().GetStats().primitives, kQuads * 2);
    EXPECT_EQ(ReadPixel(1, 1), 0xFFFFFFFFu);
    EXPECT_EQ(ReadPixel(kSize - 2, kSize - 2), 0xFFFFFFFFu);
}

TEST(VertexChannelBindings, KnowWhichPairsAreValidAndNatural) {
    const struct {
        int channel, input;
        bool valid, natural;
    } cases[] = {
        {kChannelVertex, kInputVertex, true, true},
        {kChannelTangent, kInputTexCoord0 + 2, true, true},
        {kChannelTexCoord0, kInputTexCoord0 + 1, true, false},
        {kChannelTexCoord1, kInputTexCoord, true, false},
        {kChannelTangent, kInputNormal, false, false},
        {kChannelNormal, kInputTexCoord0, false, false},
        {kChannelNormal, kInputAttribute0, true, false},
    };
    for (const auto& [channel, input, valid, natural] : cases) {
        VertexChannelBindings bindings;
        bindings.Bind(channel, input);
        EXPECT_EQ(VertexChannelBindings::IsValid(channel, input), valid) << channel << " to " << input;
        EXPECT_EQ(bindings.IsNatural(), natural) << channel << " to " << input;
        bindings.Unbind(input);
        EXPECT_TRUE(bindings.IsNatural());
        EXPECT_EQ(bindings.GetInputMask(), 0u);
        EXPECT_EQ(bindings.GetChannelMask(), 1u << channel) << "the mesh may have been asked for it";
    }
}

TEST(GLExtensions, AreFoundAsWholeWords) {
    constexpr const char* kList = "GL_OES_texture_npot GL_IMG_texture_npot";
    EXPECT_TRUE(FindWordInList(kList, "GL_OES_texture_npot"));
    EXPECT_TRUE(FindWordInList(kList, "GL_IMG_texture_npot"));
    for (const char* word : {"GL_OES_texture", "texture_npot", "", "GL_OES_texture_npot GL_IMG_texture_npot"})
        EXPECT_FALSE(FindWordInList(kList, word)) << word;
}

TEST(BatchCopy, JoinsStripsWithoutTurningThem) {
    const uint16_t first[] = {0, 1, 2, 3, 4}, second[] = {0, 1, 2, 3};
    uint16_t batch[12];
    int count = AppendIndices(batch, 0, first, {.indexCount = 5, .isTriStrip = true});
    count = AppendIndices(batch, count, second, {.indexCount = 4, .isTriStrip = true}, 10);
    ASSERT_EQ(count, 12);
    EXPECT_THAT(batch, ElementsAre(0, 1, 2, 3, 4, 4, 4, 10, 10, 11, 12, 13));
}

TEST(BatchCopy, MovesAPartOfAMesh) {
    const Vector3f positions[] = {{9, 9, 9}, {1, 0, 0}, {0, 1, 0}, {0, 0, 1}}, normals[4] = {{}, {0, 1, 0}, {}, {}};
    const ColorRGBA32 colors[4] = {{}, {1, 2, 3, 4}, {}, {}};
    const uint16_t indices[] = {0, 0, 0, 1, 2, 3};
    VertexStreamData mesh;
    mesh.channels = {positions, normals, colors};
    mesh.indices = indices;

    struct Vertex {
        Vector3f position, normal;
        ColorRGBA32 color;
    } vertices[6];
    uint16_t written[6];
    BatchWriter writer({vertices, written}, ChannelMask(kChannelVertex, kChannelNormal, kChannelColor));
    const IndexRange part = {.firstByte = 6, .indexCount = 3, .firstVertex = 1, .vertexCount = 3};
    writer.AppendVertices(mesh, part, {});
    writer.AppendVertices(mesh, part, Matrix4x4f().SetScale({2, 2, 2}).SetPosition({10, 0, 0}));
    EXPECT_EQ(writer.GetVertexCount(), 6);
    EXPECT_THAT(written, ElementsAre(0, 1, 2, 3, 4, 5));
    EXPECT_EQ(vertices[0].position, positions[1]);
    EXPECT_EQ(vertices[3].position, (Vector3f{12, 0, 0}));
    EXPECT_EQ(vertices[3].normal, (Vector3f{0, 2, 0}));
    EXPECT_EQ(vertices[3].color, colors[1]);
}
