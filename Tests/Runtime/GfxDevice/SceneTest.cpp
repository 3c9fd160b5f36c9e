// One picture with everything that the device can do.

#include "Runtime/GfxDevice/GL.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Images/Image.h"
#include "Runtime/Math/Quaternionf.h"
#include "Tests/OffscreenWindow.h"
#include "Tests/Pictures.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <numbers>
#include <vector>

namespace {

constexpr int kWidth = 512, kHeight = 384;

struct TestMesh {
    std::vector<Vector3f> vertices, normals;
    std::vector<Vector2f> texCoords, lightmapCoords;
    std::vector<uint16_t> indices;
    bool isTriStrip = false;
    VBO buffer;

    void Upload() {
        VertexStreamData streams;
        streams.channels = {vertices.data(), normals.data(), nullptr, texCoords.data(), lightmapCoords.data(), nullptr};
        streams.vertexCount = static_cast<int>(vertices.size());
        streams.indices = indices.data();
        streams.indexCount = static_cast<int>(indices.size());
        buffer.UpdateVertexData(streams);
        buffer.UpdateIndexData(streams);
    }
    IndexRange GetRange() const {
        const int count = static_cast<int>(indices.size());
        return {0, count, isTriStrip, isTriStrip ? count - 2 : count / 3, 0, static_cast<int>(vertices.size())};
    }
};

/// A surface over a grid of `columns` x `rows` cells; `place` gives the position and the normal for (u, v) in 0 to 1.
template <class Place> void MakeGrid(TestMesh& mesh, int columns, int rows, Place place) {
    for (int row = 0; row <= rows; ++row)
        for (int column = 0; column <= columns; ++column) {
            const Vector2f at = {static_cast<float>(column) / columns, static_cast<float>(row) / rows};
            const auto [vertex, normal] = place(at.x, at.y);
            mesh.vertices.push_back(vertex);
            mesh.normals.push_back(normal);
            mesh.texCoords.push_back(at);
            mesh.lightmapCoords.push_back(at);
            if (row == rows || column == columns) continue;
            const int first = row * (columns + 1) + column, above = first + columns + 1;
            for (const int index : {first, above, first + 1, first + 1, above, above + 1})
                mesh.indices.push_back(static_cast<uint16_t>(index));
        }
    mesh.Upload();
}

void MakeSphere(TestMesh& mesh) {
    MakeGrid(mesh, 32, 16, [](float u, float v) {
        const float around = u * 2 * std::numbers::pi_v<float>, up = (v - 0.5f) * std::numbers::pi_v<float>;
        const Vector3f direction = {std::cos(around) * std::cos(up), std::sin(up), std::sin(around) * std::cos(up)};
        return std::pair(direction, direction);
    });
}

/// Stands upright and faces the camera.
void MakeWall(TestMesh& mesh) {
    MakeGrid(mesh, 1, 1, [](float u, float v) {
        return std::pair(Vector3f{u * 2 - 1, v * 2 - 1, 0}, -Vector3f::kForward);
    });
}

void MakeFloor(TestMesh& mesh) {
    MakeGrid(mesh, 24, 24, [](float u, float v) {
        return std::pair(Vector3f{u * 2 - 1, 0, v * 2 - 1}, Vector3f::kUp);
    });
}

/// A texture with mip levels, painted by a function of (u, v).
template <class Paint> int MakeTexture(int size, Paint paint, TextureWrap wrap = kWrapRepeat) {
    std::vector<uint8_t> pixels(CalculateImageMipMapSizeFull(size, size, TextureFormat::RGBA32));
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const auto color = ColorRGBA32::FromColorRGBAf(paint((x + 0.5f) / size, (y + 0.5f) / size));
            std::memcpy(&pixels[(y * size + x) * 4], &color, 4);
        }
    CreateMipMap(pixels.data(), size, size, TextureFormat::RGBA32);
    const int textureID = GfxDevice::CreateTextureID();
    GetGfxDevice().UploadTexture2D(textureID, pixels, size, size, TextureFormat::RGBA32,
                                   CalculateMipMapCount(size, size));
    GetGfxDevice().SetTextureParams(textureID, kFilterTrilinear, wrap, 1, true);
    return textureID;
}

/// All that a pass sets.
struct Look {
    BlendStateDesc blend;
    DepthStateDesc depth = {true, kCompareLessEqual};
    RasterStateDesc raster = {};
    float alphaReference = 0;
    bool lighting = true;
    bool fog = true;
    ColorMaterialMode colorMaterial = kColorMaterialDisabled;
    MaterialParams material = {{1, 1, 1, 1}, {1, 1, 1, 1}, {0, 0, 0, 1}, {0, 0, 0, 1}, 0};
    ColorRGBAf color = ColorRGBAf::kWhite;
    std::vector<TextureStage> stages;
};

VertexChannelBindings Bindings(std::initializer_list<std::pair<VertexChannel, int>> pairs) {
    VertexChannelBindings bindings;
    for (const auto& [channel, input] : pairs) bindings.Bind(channel, input);
    return bindings;
}

Matrix4x4f At(const Vector3f& position, const Vector3f& scale) {
    return Matrix4x4f().SetTRS(position, Quaternionf::kIdentity, scale);
}

Matrix4x4f TextureScale(float x, float y) { return Matrix4x4f().SetScale({x, y, 1}); }

float Fraction(float value) { return value - std::floor(value); }

/// A garden of shapes, each drawn with all the state that it needs. Where GL has that state already, the device leaves
/// the calls out; with `sendEverything` it is made to forget before each shape, so that every call goes through.
class Scene {
public:
    explicit Scene(bool sendEverything) : m_SendEverything(sendEverything) {
        MakeSphere(m_Sphere);
        MakeWall(m_Wall);
        MakeFloor(m_Floor);
        MakeTextures();
        m_Screen = m_Device.CreateRenderColorSurface(GfxDevice::CreateTextureID(), 256, 256, kRenderTextureARGB32);
        m_ScreenDepth = m_Device.CreateRenderDepthSurface(256, 256, kDepthBuffer24);
        m_Grab = m_Device.CreateRenderColorSurface(GfxDevice::CreateTextureID(), kWidth, kHeight, kRenderTextureARGB32);
    }
    ~Scene() {
        for (auto* surface : {&m_Screen, &m_ScreenDepth, &m_Grab}) m_Device.DestroyRenderSurface(*surface);
        for (const int texture : {m_Checker, m_Shadows, m_Stripes, m_Lattice, m_Sky, m_Glow})
            m_Device.DeleteTexture(texture);
    }

    void Draw() {
        DrawScreen();
        LookFrom({0, 2.6f, -8}, -0.16f, {0, 0, kWidth, kHeight}, 50);
        m_Device.Clear(kClearAllBuffers, kSkyColor);
        DrawFloor();
        DrawRowOfSpheres();
        DrawLitSphere();
        DrawChromeSphere();
        DrawMirroredSphere();
        DrawPyramid();
        DrawTelevision();
        DrawLattice();
        DrawGlassSphere();
        DrawPane();
        DrawGlow();
        DrawMap();
        DrawBorder();
    }

private:
    static constexpr ColorRGBAf kSkyColor = {0.62f, 0.74f, 0.86f, 1};

    void MakeTextures() {
        m_Checker = MakeTexture(64, [](float u, float v) {
            return (u < 0.5f) == (v < 0.5f) ? ColorRGBAf{0.45f, 0.62f, 0.32f, 1} : ColorRGBAf{0.62f, 0.74f, 0.42f, 1};
        });
        m_Shadows = MakeTexture(
            128,
            [](float u, float v) {
                const float light = 0.55f + 0.25f * std::sin(u * 19) * std::sin(v * 23);
                return ColorRGBAf{light, light, light, 1};
            },
            kWrapClamp);
        m_Stripes = MakeTexture(64, [](float u, float) {
            return Fraction(u * 4) < 0.5f ? ColorRGBAf{0.95f, 0.55f, 0.15f, 1} : ColorRGBAf{0.98f, 0.95f, 0.85f, 1};
        });
        m_Lattice = MakeTexture(128, [](float u, float v) {
            const float across = std::min(Fraction(u * 4 + v * 4), Fraction(u * 4 - v * 4 + 4));
            return ColorRGBAf{0.40f, 0.24f, 0.12f, across < 0.3f ? 1.0f : 0.0f};
        });
        // A sky above and a meadow below, as a shiny ball mirrors them.
        m_Sky = MakeTexture(
            128,
            [](float, float v) {
                return v > 0.5f ? Lerp(ColorRGBAf{1, 1, 1, 1}, ColorRGBAf{0.2f, 0.4f, 0.8f, 1}, v * 2 - 1)
                                : Lerp(ColorRGBAf{0.1f, 0.2f, 0.05f, 1}, ColorRGBAf{0.4f, 0.5f, 0.2f, 1}, v * 2);
            },
            kWrapClamp);
        m_Glow = MakeTexture(
            64,
            [](float u, float v) {
                const float light = std::max(0.0f, 1 - 2 * std::hypot(u - 0.5f, v - 0.5f));
                return ColorRGBAf{1, 1, 1, light * light};
            },
            kWrapClamp);
    }

    void LookFrom(const Vector3f& position, float pitch, const PixelRectangle& viewport, float fieldOfView) {
        const Quaternionf rotation = {std::sin(-pitch / 2), 0, 0, std::cos(pitch / 2)};
        m_View = Matrix4x4f().SetScale({1, 1, -1}) * Matrix4x4f().SetTRInverse(position, rotation);
        m_Projection.SetPerspective(fieldOfView, static_cast<float>(viewport.width) / viewport.height, 0.3f, 100);
        m_Viewport = viewport;
        SetView();
    }

    void SetView() {
        m_Device.SetViewport(m_Viewport);
        m_Device.SetProjectionMatrix(m_Projection);
        m_Device.SetViewMatrix(m_View);
    }

    void SetLights() {
        m_Device.SetAmbient({0.25f, 0.28f, 0.35f, 1});
        m_Device.SetLight(0, {.position = {-0.4f, -0.8f, 0.45f, 0}, .color = {0.8f, 0.77f, 0.7f, 1}});
        // A lamp between the spheres, and a spot that shines down on the floor.
        m_Device.SetLight(
            1, {.position = {0.1f, 0.6f, -1.2f, 1}, .color = {0.9f, 0.5f, 0.2f, 1}, .quadraticAttenuation = 0.5f});
        m_Device.SetLight(2, {.position = {1.5f, 4, -3.6f, 1},
                              .spotDirection = {0, -1, 0, 0},
                              .color = {0.5f, 0.7f, 1, 1},
                              .quadraticAttenuation = 0.02f,
                              .spotAngle = 40});
        m_Device.DisableLights(3);
    }

    void Use(const Look& look, const Matrix4x4f& world, NormalizationMode normalization = kNormalizationRescale,
             bool mirrored = false) {
        if (m_SendEverything) m_Device.InvalidateState();
        SetView();
        SetLights();
        m_Device.SetWorldMatrix(world);
        m_Device.SetNormalizationBackface(normalization, mirrored);
        if (look.fog)
            m_Device.EnableFog({.mode = kFogLinear, .color = kSkyColor, .start = 9, .end = 26});
        else
            m_Device.DisableFog();
        m_Device.SetLightingAndColorMaterial(look.lighting, look.colorMaterial);
        if (look.lighting) m_Device.SetMaterial(look.material);
        m_Device.SetColor(look.color);
        m_Device.SetBlendState(m_Device.CreateBlendState(look.blend), look.alphaReference);
        m_Device.SetDepthState(m_Device.CreateDepthState(look.depth));
        m_Device.SetRasterState(m_Device.CreateRasterState(look.raster));
        EXPECT_TRUE(GfxDevice::SupportsTextureCombiners(look.stages));
        m_Device.SetTextureCombiners(look.stages);
    }

    void DrawMesh(TestMesh& mesh) { mesh.buffer.DrawIndexed(kLitAndTextured, mesh.GetRange()); }

    TextureStage Lit(int texture, const Matrix4x4f* matrix = nullptr) {
        return {.color = {kSourcePrimary, kCombineModulate, kSourceTexture, 1}, .textureID = texture, .matrix = matrix};
    }

    void DrawFloor() {
        const Matrix4x4f repeat = TextureScale(10, 10);
        Look look;
        look.stages = {Lit(m_Checker, &repeat),
                       {.color = {kSourcePrevious, kCombineModulate, kSourceTexture, 2}, .textureID = m_Shadows}};
        Use(look, At({0, -1, 6}, {14, 14, 14}));
        m_Floor.buffer.DrawIndexed(kTwoTextures, m_Floor.GetRange());
    }

    void DrawRowOfSpheres() {
        const Matrix4x4f repeat = TextureScale(2, 1);
        Look look;
        look.stages = {Lit(m_Stripes, &repeat)};
        for (int i = 0; i < 6; ++i) {
            Use(look, At({-3.6f - i * 0.7f, -0.2f, i * 3.2f - 1}, {0.8f, 0.8f, 0.8f}));
            DrawMesh(m_Sphere);
        }
    }

    void DrawLitSphere() {
        Look look;
        look.material = {{0.8f, 0.1f, 0.1f, 1}, {0.8f, 0.1f, 0.1f, 1}, {1, 1, 1, 1}, {0.05f, 0, 0, 1}, 0.35f};
        Use(look, At({-1.2f, 0.1f, 0}, {1.1f, 1.1f, 1.1f}));
        DrawMesh(m_Sphere);
    }

    void DrawChromeSphere() {
        Look look;
        look.stages = {{.textureID = m_Sky, .texGen = kTexGenSphereMap}};
        look.lighting = false;
        Use(look, At({1.5f, -0.1f, 0.6f}, {0.9f, 0.9f, 0.9f}));
        DrawMesh(m_Sphere);
    }

    /// Turned inside out by its negative scale, which the front faces have to follow.
    void DrawMirroredSphere() {
        const Matrix4x4f slices = TextureScale(0.5f, 0.5f);
        Look look;
        look.stages = {{.color = {kSourcePrimary, kCombineModulate, kSourceTexture, 1},
                        .textureID = m_Stripes,
                        .texGen = kTexGenObjectLinear,
                        .matrix = &slices}};
        Use(look, At({0.2f, -0.65f, -2.2f}, {-0.7f, 0.35f, 0.35f}), kNormalizationFull, true);
        DrawMesh(m_Sphere);
    }

    /// Made anew for each frame, with a colour for each corner that the light falls on.
    void DrawPyramid() {
        struct Vertex {
            Vector3f position, normal;
            ColorRGBA32 color;
        };
        constexpr uint32_t kChannels = ChannelMask(kChannelVertex, kChannelNormal, kChannelColor);
        Look look;
        look.colorMaterial = kColorMaterialAmbientAndDiffuse;
        Use(look, At({3.1f, -1, -1.4f}, {0.8f, 0.8f, 0.8f}));

        const VertexChunk chunk = m_Device.GetDynamicVBO().GetChunk(kChannels, 12, 12, kChunkTriangles);
        ASSERT_TRUE(chunk);
        auto* vertex = static_cast<Vertex*>(chunk.vertices);
        for (int side = 0; side < 4; ++side) {
            const float angle = (side * 0.5f + 0.15f) * std::numbers::pi_v<float>;
            const Vector3f out = {std::cos(angle), 0, std::sin(angle)}, along = {-out.z, 0, out.x};
            const Vector3f normal = (out + Vector3f::kUp * 0.5f) * (1 / std::sqrt(1.25f));
            *vertex++ = {out - along, normal, {40, 90, 200, 255}};
            *vertex++ = {Vector3f::kUp * 2, normal, {255, 240, 120, 255}};
            *vertex++ = {out + along, normal, {200, 60, 160, 255}};
        }
        for (uint16_t i = 0; i < 12; ++i) chunk.indices[i] = i;
        m_Device.GetDynamicVBO().ReleaseChunk(12, 12);
        m_Device.GetDynamicVBO().DrawChunk(kLitAndColored, 4);
    }

    /// What the television shows: the striped ball from near by.
    void DrawScreen() {
        m_Device.SetRenderTargets(m_Screen.get(), m_ScreenDepth.get());
        LookFrom({0, 0, -4}, 0, {0, 0, 256, 256}, 40);
        m_Device.Clear(kClearAllBuffers, {0.15f, 0.1f, 0.3f, 1});
        const Matrix4x4f repeat = TextureScale(2, 1);
        Look look;
        look.fog = false;
        look.stages = {Lit(m_Stripes, &repeat)};
        Use(look, At({0.3f, 0.2f, 0}, {1, 1, 1}));
        DrawMesh(m_Sphere);
        m_Device.SetRenderTargets(nullptr, nullptr);
    }

    void DrawTelevision() {
        Look look;
        look.lighting = false;
        Use(look, At({3.9f, 0.9f, 3.02f}, {1.75f, 1.45f, 1}));
        m_Device.SetColor({0.1f, 0.1f, 0.12f, 1});
        DrawMesh(m_Wall);
        look.stages = {{.textureID = m_Screen->textureID}};
        Use(look, At({3.9f, 0.9f, 3}, {1.6f, 1.3f, 1}));
        DrawMesh(m_Wall);
    }

    void DrawLattice() {
        const Matrix4x4f repeat = TextureScale(2, 1);
        Look look;
        look.blend.alphaTest = kCompareGreater;
        look.alphaReference = 0.5f;
        look.raster.cullMode = kCullOff;
        look.stages = {Lit(m_Lattice, &repeat)};
        Use(look, At({-2.7f, 0, 2.6f}, {2, 1, 1}));
        DrawMesh(m_Wall);
    }

    /// Shows what stands behind it, greener: the picture so far, laid over the ball as the eye sees it.
    void DrawGlassSphere() {
        m_Device.GrabIntoRenderTexture(*m_Grab, {0, 0, kWidth, kHeight});
        const Matrix4x4f onScreen =
            Matrix4x4f().SetTranslate({0.5f, 0.5f, 0.5f}) * Matrix4x4f().SetScale({0.5f, 0.5f, 0.5f}) * m_Projection;
        Look look;
        look.lighting = false;
        look.stages = {{.color = {kSourceConstant, kCombineModulate, kSourceTexture, 1},
                        .textureID = m_Grab->textureID,
                        .texGen = kTexGenEyeLinear,
                        .matrix = &onScreen,
                        .hasConstantColor = true,
                        .constantColor = {0.6f, 1, 0.65f, 1}}};
        Use(look, At({1.9f, 1.25f, 0}, {0.65f, 0.65f, 0.65f}));
        DrawMesh(m_Sphere);
    }

    void DrawPane() {
        Look look;
        look.lighting = false;
        look.color = {0.2f, 0.4f, 0.9f, 0.45f};
        look.blend.sourceColor = kBlendSourceAlpha;
        look.blend.destinationColor = kBlendOneMinusSourceAlpha;
        look.depth.write = false;
        Use(look, At({-2.1f, 0.3f, -1.8f}, {0.75f, 1.0f, 1}));
        DrawMesh(m_Wall);
    }

    /// Lights that add up, as particles do.
    void DrawGlow() {
        struct Vertex {
            Vector3f position;
            ColorRGBA32 color;
            Vector2f texCoord;
        };
        constexpr uint32_t kChannels = ChannelMask(kChannelVertex, kChannelColor, kChannelTexCoord0);
        Look look;
        look.lighting = look.fog = false;
        look.blend.sourceColor = kBlendSourceAlpha;
        look.blend.destinationColor = kBlendOne;
        look.depth.write = false;
        look.stages = {{.color = {kSourcePrimary, kCombineReplace, kSourcePrimary, 1}, .textureID = m_Glow}};
        Use(look, {});

        constexpr int kLights = 9;
        const VertexChunk chunk = m_Device.GetDynamicVBO().GetChunk(kChannels, kLights * 4, 0, kChunkQuads);
        ASSERT_TRUE(chunk);
        auto* vertex = static_cast<Vertex*>(chunk.vertices);
        for (int i = 0; i < kLights; ++i) {
            const float along = static_cast<float>(i) / (kLights - 1), size = 0.35f;
            const Vector3f middle = {along * 5 - 2.5f, 2.9f + 0.5f * std::sin(along * 7), 0};
            const auto color = ColorRGBA32::FromColorRGBAf({0.9f * (1 - along), 0.3f, 0.9f * along, 1});
            for (const Vector2f corner : {Vector2f{0, 0}, Vector2f{0, 1}, Vector2f{1, 1}, Vector2f{1, 0}})
                *vertex++ = {middle + Vector3f{corner.x * 2 - 1, corner.y * 2 - 1, 0} * size, color, corner};
        }
        m_Device.GetDynamicVBO().ReleaseChunk(kLights * 4, 0);
        m_Device.GetDynamicVBO().DrawChunk(kColoredAndTextured, kLights * 2);
    }

    /// The scene from above, in a corner of its own.
    void DrawMap() {
        const PixelRectangle corner = {12, 12, 120, 90};
        m_Device.SetScissorRect(corner);
        m_Device.Clear(kClearAllBuffers, {0.1f, 0.2f, 0.15f, 1});
        m_Device.DisableScissor();
        const Matrix4x4f view = m_View;
        LookFrom({-1, 9, 0.5f}, -std::numbers::pi_v<float> / 2, corner, 60);
        DrawRowOfSpheres();
        DrawLitSphere();
        DrawChromeSphere();
        DrawPyramid();
        m_View = view;
    }

    void DrawBorder() {
        m_View = {};
        m_Projection.SetOrtho(0, kWidth, 0, kHeight, -1, 1);
        m_Viewport = {0, 0, kWidth, kHeight};
        Look look;
        look.lighting = look.fog = false;
        look.depth = {false, kCompareDisabled};
        look.raster.cullMode = kCullOff;
        Use(look, {});
        m_Device.ImmediateBegin(kImmediateLines);
        m_Device.ImmediateColor(1, 1, 1, 1);
        const Vector2f corners[] = {{11.5f, 11.5f}, {132.5f, 11.5f}, {132.5f, 102.5f}, {11.5f, 102.5f}};
        for (int i = 0; i < 4; ++i)
            for (const Vector2f& corner : {corners[i], corners[(i + 1) % 4]})
                m_Device.ImmediateVertex(corner.x, corner.y, 0);
        m_Device.ImmediateEnd();

        // A bar of colours that only red and green get through.
        look.blend.writeMask = kWriteRed | kWriteGreen;
        Use(look, {});
        m_Device.ImmediateBegin(kImmediateTriangleStrip);
        for (int i = 0; i <= 8; ++i) {
            m_Device.ImmediateColor(i % 2, i / 8.0f, 1, 1);
            m_Device.ImmediateVertex(340 + i * 20.0f, 12, 0);
            m_Device.ImmediateVertex(340 + i * 20.0f, 24, 0);
        }
        m_Device.ImmediateEnd();
    }

    const VertexChannelBindings kLitAndTextured = Bindings(
        {{kChannelVertex, kInputVertex}, {kChannelNormal, kInputNormal}, {kChannelTexCoord0, kInputTexCoord0}});
    const VertexChannelBindings kTwoTextures = Bindings({{kChannelVertex, kInputVertex},
                                                         {kChannelNormal, kInputNormal},
                                                         {kChannelTexCoord0, kInputTexCoord0},
                                                         {kChannelTexCoord1, kInputTexCoord0 + 1}});
    const VertexChannelBindings kLitAndColored =
        Bindings({{kChannelVertex, kInputVertex}, {kChannelNormal, kInputNormal}, {kChannelColor, kInputColor}});
    const VertexChannelBindings kColoredAndTextured =
        Bindings({{kChannelVertex, kInputVertex}, {kChannelColor, kInputColor}, {kChannelTexCoord0, kInputTexCoord0}});

    GfxDevice& m_Device = GetGfxDevice();
    const bool m_SendEverything;
    Matrix4x4f m_View, m_Projection;
    PixelRectangle m_Viewport;
    TestMesh m_Sphere, m_Wall, m_Floor;
    int m_Checker, m_Shadows, m_Stripes, m_Lattice, m_Sky, m_Glow;
    std::unique_ptr<RenderSurface> m_Screen, m_ScreenDepth, m_Grab;
};

Image DrawScene(bool sendEverything) {
    Scene(sendEverything).Draw();
    return ReadPicture(kWidth, kHeight);
}

} // namespace

TEST(GfxDevice, DrawsEverythingItCan) {
    const OffscreenWindow window(kWidth, kHeight);
    ASSERT_TRUE(InitializeGfxDevice());
    const Image picture = DrawScene(false);
    EXPECT_EQ(glGetError(), static_cast<GLenum>(GL_NO_ERROR));
    ExpectPicture(picture, "Tests/Runtime/GfxDevice/Scene.png");
    EXPECT_EQ(ShareOfDifferentPixels(picture, DrawScene(true), 0), 0) << "A call that was left out made a difference";
}
