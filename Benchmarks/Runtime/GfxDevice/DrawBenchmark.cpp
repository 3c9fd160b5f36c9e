// Many small draws, each of which looks different from the one before, through the device and as a renderer written for
// just these objects would send them: first with all that GL does for them, then with a GL that does nothing.

#include "Benchmarks/Pairs.h"
#include "Platform/Window.h"
#include "Runtime/GfxDevice/GL.h"
#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Math/Random.h"

#include <cstdlib>
#include <deque>
#include <vector>

using namespace Nuvak;

namespace {

constexpr int kDraws = 5000, kLooks = 40, kMeshes = 20, kTextures = 12, kIndices = 36, kSide = 64;

struct Look {
    int textureID;
    bool blending;
    bool alphaTest;
    MaterialParams material;
    TextureStage stage;
};

struct Mesh {
    VBO buffer;
    GLuint bareBuffer = 0;
    IndexRange range = {0, kIndices, false, kIndices / 3, 0, 24};
    std::vector<uint16_t> indices;
};

struct Thing {
    const Look* look;
    Mesh* mesh;
    Matrix4x4f world;
};

struct World {
    std::vector<Look> looks;
    std::deque<Mesh> meshes;
    std::vector<Thing> things;
    Matrix4x4f view;

    World() {
        RandomGenerator random(1);
        const auto randomColor = [&] { return ColorRGBAf{random.Range(0.0f, 1.0f), random.Range(0.0f, 1.0f), 0, 1}; };
        for (int textureID = 1; textureID <= kTextures; ++textureID) {
            const std::vector<uint8_t> pixels(8 * 8 * 4, static_cast<uint8_t>(textureID * 20));
            GetGfxDevice().UploadTexture2D(textureID, pixels, 8, 8, TextureFormat::RGBA32, 1);
            GetGfxDevice().SetTextureParams(textureID, kFilterBilinear, kWrapRepeat, 1, false);
        }
        for (int i = 0; i < kLooks; ++i) {
            const int textureID = 1 + i % kTextures;
            const ColorRGBAf color = randomColor();
            looks.push_back({textureID,
                             i % 3 == 0,
                             i % 5 == 0,
                             {color, color, randomColor(), {0, 0, 0, 1}, 0.5f},
                             {.color = {kSourcePrimary, kCombineModulate, kSourceTexture, 1}, .textureID = textureID}});
        }
        for (int i = 0; i < kMeshes; ++i) MakeBox(meshes.emplace_back(), 0.02f + 0.001f * i);
        for (int i = 0; i < kDraws; ++i)
            things.push_back({&looks[i * 7 % kLooks], &meshes[i * 3 % kMeshes],
                              Matrix4x4f().SetTranslate(random.OnUnitSphere() * 0.9f)});
    }

    static void MakeBox(Mesh& mesh, float size) {
        std::vector<Vector3f> vertices, normals;
        std::vector<Vector2f> texCoords;
        for (int side = 0; side < 6; ++side) {
            Vector3f normal, across, up;
            normal[side / 2] = side % 2 ? 1 : -1;
            across[(side / 2 + 1) % 3] = 1;
            up[(side / 2 + 2) % 3] = normal[side / 2];
            for (const Vector2f corner : {Vector2f{0, 0}, Vector2f{0, 1}, Vector2f{1, 1}, Vector2f{1, 0}}) {
                vertices.push_back((normal + across * (corner.x * 2 - 1) + up * (corner.y * 2 - 1)) * size);
                normals.push_back(normal);
                texCoords.push_back(corner);
            }
            for (const int corner : {0, 1, 2, 0, 2, 3})
                mesh.indices.push_back(static_cast<uint16_t>(side * 4 + corner));
        }
        VertexStreamData streams;
        streams.channels = {vertices.data(), normals.data(), nullptr, texCoords.data(), nullptr, nullptr};
        streams.vertexCount = static_cast<int>(vertices.size());
        streams.indices = mesh.indices.data();
        mesh.buffer.UpdateVertexData(streams);
        mesh.buffer.UpdateIndexData(streams);

        std::vector<std::byte> interleaved(GetVertexStreamsByteSize(streams));
        InterleaveVertexChannels(streams, interleaved.data());
        glGenBuffers(1, &mesh.bareBuffer);
        glBindBuffer(GL_ARRAY_BUFFER, mesh.bareBuffer);
        glBufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(interleaved.size()), interleaved.data(), GL_STATIC_DRAW);
        glBindBuffer(GL_ARRAY_BUFFER, 0);
        GetGfxDevice().InvalidateState();
    }
};

/// What a pass and the render loop do for each object.
void DrawThroughDevice(World& world) {
    GfxDevice& device = GetGfxDevice();
    VertexChannelBindings bindings;
    bindings.Bind(kChannelVertex, kInputVertex);
    bindings.Bind(kChannelNormal, kInputNormal);
    bindings.Bind(kChannelTexCoord0, kInputTexCoord0);
    const DepthState* depthState = device.CreateDepthState({.write = true, .function = kCompareLessEqual});
    const RasterState* rasterState = device.CreateRasterState({});
    const BlendState* blendStates[2][2];
    for (const bool blending : {false, true})
        for (const bool alphaTest : {false, true})
            blendStates[blending][alphaTest] =
                device.CreateBlendState({.sourceColor = blending ? kBlendSourceAlpha : kBlendOne,
                                         .destinationColor = blending ? kBlendOneMinusSourceAlpha : kBlendZero,
                                         .alphaTest = alphaTest ? kCompareGreater : kCompareDisabled});

    device.SetViewMatrix(world.view);
    const Look* before = nullptr;
    for (const Thing& thing : world.things) {
        device.SetWorldMatrix(thing.world);
        device.SetNormalizationBackface(kNormalizationDisabled, false);
        if (thing.look != before) {
            const Look& look = *thing.look;
            device.DisableFog();
            device.SetLightingAndColorMaterial(true, kColorMaterialDisabled);
            device.SetMaterial(look.material);
            device.SetColor(ColorRGBAf::kWhite);
            device.SetBlendState(blendStates[look.blending][look.alphaTest], 0.5f);
            device.SetDepthState(depthState);
            device.SetRasterState(rasterState);
            device.SetTextureCombiners({&look.stage, 1});
            before = thing.look;
        }
        thing.mesh->buffer.DrawIndexed(bindings, thing.mesh->range);
    }
}

/// Knows that all objects are lit and have one texture, and what each of them has in common with the one before.
void DrawByHand(World& world) {
    constexpr int kStride = 32;
    const auto offset = [](uintptr_t bytes) { return reinterpret_cast<const void*>(bytes); };
    glActiveTexture(GL_TEXTURE0);
    for (const GLenum feature : {GL_LIGHTING, GL_TEXTURE_2D, GL_DEPTH_TEST, GL_CULL_FACE}) glEnable(feature);
    for (const GLenum array : {GL_VERTEX_ARRAY, GL_NORMAL_ARRAY}) glEnableClientState(array);
    glClientActiveTexture(GL_TEXTURE0);
    glEnableClientState(GL_TEXTURE_COORD_ARRAY);
    glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_MODULATE);
    glTexEnvf(GL_TEXTURE_ENV, GL_RGB_SCALE, 1);
    glDepthFunc(GL_LEQUAL);
    glBlendFunc(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA);
    glAlphaFunc(GL_GREATER, 0.5f);
    glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, 64);

    const Look* before = nullptr;
    const Mesh* meshBefore = nullptr;
    for (const Thing& thing : world.things) {
        glLoadMatrixf((world.view * thing.world).m);
        if (thing.look != before) {
            const Look& look = *thing.look;
            glMaterialfv(GL_FRONT_AND_BACK, GL_AMBIENT, &look.material.ambient.r);
            glMaterialfv(GL_FRONT_AND_BACK, GL_DIFFUSE, &look.material.diffuse.r);
            glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, &look.material.specular.r);
            if (!before || look.blending != before->blending) look.blending ? glEnable(GL_BLEND) : glDisable(GL_BLEND);
            if (!before || look.alphaTest != before->alphaTest)
                look.alphaTest ? glEnable(GL_ALPHA_TEST) : glDisable(GL_ALPHA_TEST);
            if (!before || look.textureID != before->textureID) glBindTexture(GL_TEXTURE_2D, look.textureID);
            before = thing.look;
        }
        if (thing.mesh != meshBefore) {
            glBindBuffer(GL_ARRAY_BUFFER, thing.mesh->bareBuffer);
            glVertexPointer(3, GL_FLOAT, kStride, offset(0));
            glNormalPointer(GL_FLOAT, kStride, offset(12));
            glTexCoordPointer(2, GL_FLOAT, kStride, offset(24));
            meshBefore = thing.mesh;
        }
        glDrawElements(GL_TRIANGLES, kIndices, GL_UNSIGNED_SHORT, thing.mesh->indices.data());
    }
}

} // namespace

static void CompareDraws(std::string_view name, double bar) {
    InitializeGfxDevice();
    World world;
    const auto prepare = [] {
        GfxDevice& device = GetGfxDevice();
        device.InvalidateState();
        device.Clear(kClearAllBuffers, ColorRGBAf::kBlack);
        device.SetViewport({0, 0, kSide, kSide});
        device.SetLight(0, {.position = {0, 0, 1, 0}});
        device.FinishRendering();
    };
    const auto throughDevice = [&] {
        DrawThroughDevice(world);
        glFinish();
    };
    const auto byHand = [&] {
        DrawByHand(world);
        glFinish();
    };
    const auto pictureOf = [&](const auto& draw) {
        std::vector<uint8_t> pixels(kSide * kSide * 4);
        prepare();
        draw();
        GetGfxDevice().CaptureScreenshot({0, 0, kSide, kSide}, pixels.data());
        return pixels;
    };
    if (pictureOf(throughDevice) != pictureOf(byHand)) std::puts("The two ways draw different pictures.");
    ComparePairs(name, bar, 101, throughDevice, byHand, prepare);
}

void BenchmarkDraws() {
    if (IsGLIdle()) {
        CompareDraws("5000 small draws, the engine's own time alone", 2.5);
        return;
    }
    setenv("SDL_VIDEODRIVER", "offscreen", false);
    if (const std::unique_ptr<Window> window = Window::Open("Benchmark", kSide, kSide))
        CompareDraws("5000 small draws with changing state", 1.15);
    RunAgainWithGL("libidlegl.so", "Small draws");
}
