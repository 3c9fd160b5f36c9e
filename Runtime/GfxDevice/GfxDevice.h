// Everything is drawn through the one graphics device, which stands on the part of OpenGL that ES 1.1 has too. It
// remembers what it told GL last and sends only what changes, so callers set whatever their draw needs. Code that calls
// GL itself has to call InvalidateState afterwards.
//
// Only the main thread may use it, but for CreateTextureID.
#pragma once

#include "Runtime/GfxDevice/DynamicVBO.h"
#include "Runtime/GfxDevice/FixedFunction.h"
#include "Runtime/GfxDevice/GfxDeviceStats.h"
#include "Runtime/GfxDevice/GraphicsCaps.h"
#include "Runtime/GfxDevice/ImmediateGeometry.h"
#include "Runtime/GfxDevice/RenderStates.h"
#include "Runtime/GfxDevice/RenderSurface.h"
#include "Runtime/GfxDevice/TextureStage.h"
#include "Runtime/GfxDevice/TextureUnits.h"
#include "Runtime/GfxDevice/VBO.h"
#include "Runtime/GfxDevice/VertexArrays.h"
#include "Runtime/Images/ImagePixels.h"

#include <array>
#include <memory>
#include <span>

namespace Nuvak {

// Stored with textures, so any value can come out of a file.
enum TextureFilter : int { kFilterPoint, kFilterBilinear, kFilterTrilinear };
enum TextureWrap : int { kWrapRepeat, kWrapClamp };

enum ClearFlags { kClearColorBuffer = 1, kClearDepthBuffer = 2, kClearStencilBuffer = 4, kClearAllBuffers = 7 };

struct ImageView;

class GfxDevice {
public:
    GfxDevice();
    GfxDevice(const GfxDevice&) = delete;
    GfxDevice& operator=(const GfxDevice&) = delete;

    /// Forgets what GL was told, and starts over: lights, fog and textures off, matrices at identity, no viewport.
    void InvalidateState();
    /// Waits until everything is drawn.
    void FinishRendering();

    GfxDeviceStats& GetStats() { return m_Stats; }

    void Clear(int flags, const ColorRGBAf& color, float depth = 1, int stencil = 0);
    void SetViewport(const PixelRectangle& viewport);
    const PixelRectangle& GetViewport() const { return m_Viewport; }
    /// Nothing outside of `rect` is drawn or cleared until DisableScissor.
    void SetScissorRect(const PixelRectangle& rect);
    void DisableScissor();
    /// Whether the several samples that the window may have for a pixel smooth the edges.
    void SetMultisampling(bool on);

    // Equal descriptions give the same object, which lives until the end of the program.
    static const BlendState* CreateBlendState(const BlendStateDesc& desc);
    static const DepthState* CreateDepthState(const DepthStateDesc& desc);
    static const RasterState* CreateRasterState(const RasterStateDesc& desc);
    /// `alphaReference` is what the alpha test compares with.
    void SetBlendState(const BlendState* state, float alphaReference) {
        if (state != m_Sent.blendState || alphaReference != m_Sent.alphaReference)
            ApplyBlendState(*state, alphaReference);
    }
    void SetDepthState(const DepthState* state) {
        if (state != m_Sent.depthState) ApplyDepthState(*state);
    }
    void SetRasterState(const RasterState* state) {
        if (state != m_Sent.rasterState) ApplyRasterState(*state);
    }

    /// Also resets the world matrix to identity.
    void SetViewMatrix(const Matrix4x4f& matrix);
    void SetWorldMatrix(const Matrix4x4f& matrix);
    void SetProjectionMatrix(const Matrix4x4f& matrix);
    const Matrix4x4f& GetViewMatrix() const { return m_View; }
    const Matrix4x4f& GetWorldMatrix() const { return m_World; }
    const Matrix4x4f& GetProjectionMatrix() const { return m_Projection; }
    /// What the world matrix does to normals, and whether it mirrors, so that front faces turn counter-clockwise.
    void SetNormalizationBackface(NormalizationMode mode, bool mirrored) {
        if (mode != m_Sent.normalization || mirrored != m_Sent.mirrored) ApplyNormalizationBackface(mode, mirrored);
    }

    void SetLightingAndColorMaterial(bool lighting, ColorMaterialMode mode) {
        if (lighting != m_Sent.lighting || mode != m_Sent.colorMaterial) ApplyLightingAndColorMaterial(lighting, mode);
    }
    void SetMaterial(const MaterialParams& material);
    void SetColor(const ColorRGBAf& color) {
        if (color != m_Sent.color) ApplyColor(color);
    }
    void SetAmbient(const ColorRGBAf& color);
    void SetLight(int index, const VertexLightData& light);
    /// Turns off this light and all behind it.
    void DisableLights(int firstIndex);
    void EnableFog(const FogParams& fog);
    void DisableFog() {
        if (m_Sent.fogEnabled) ApplyNoFog();
    }

    /// Whether the device can run a pass with these stages.
    static bool SupportsTextureCombiners(std::span<const TextureStage> stages);
    /// Binds one stage to each texture unit and turns the other units off.
    void SetTextureCombiners(std::span<const TextureStage> stages) { m_Textures.Apply(stages); }
    // Whether a texture in use takes its coordinates from the positions or normals of the object. Such objects can't be
    // drawn in one batch with others.
    bool IsPositionRequiredForTexGen() const { return m_Textures.GetUnitsFromPositions() != 0; }
    bool IsNormalRequiredForTexGen() const { return m_Textures.GetUnitsFromNormals() != 0; }

    DynamicVBO& GetDynamicVBO() { return m_DynamicVBO; }

    // A few vertices without a buffer. Each takes the coordinates and the colour given last, at first that of SetColor.
    void ImmediateBegin(ImmediatePrimitive primitive) { m_Immediate.Begin(primitive, m_Sent.color); }
    void ImmediateColor(float r, float g, float b, float a) { m_Immediate.SetColor({r, g, b, a}); }
    void ImmediateTexCoordAll(float u, float v) { m_Immediate.SetTexCoord({u, v}); }
    void ImmediateVertex(float x, float y, float z) { m_Immediate.AddVertex({x, y, z}); }
    void ImmediateEnd() { m_Immediate.End(*this); }

    /// The name of a texture that doesn't exist yet. Any thread may ask, with or without a device.
    static int CreateTextureID();
    /// Replaces all levels of a texture. They follow each other in `pixels`, largest first, and the first
    /// `skippedLevels` are left out. Formats that the device doesn't have are converted.
    void UploadTexture2D(int textureID, std::span<const uint8_t> pixels, int width, int height, TextureFormat format,
                         int levelCount, int skippedLevels = 0);
    /// Replaces a part of one level.
    void UploadTextureSubData2D(int textureID, std::span<const uint8_t> pixels, int level, const PixelRectangle& rect,
                                TextureFormat format);
    void SetTextureParams(int textureID, TextureFilter filter, TextureWrap wrap, int anisotropy, bool hasMipMaps);
    void DeleteTexture(int textureID);
    bool TextureExists(int textureID);

    // A surface that the device can't make is null.
    std::unique_ptr<RenderSurface> CreateRenderColorSurface(int textureID, int width, int height,
                                                            RenderTextureFormat format);
    std::unique_ptr<RenderSurface> CreateRenderDepthSurface(int width, int height, DepthBufferFormat format);
    /// Deletes the surface with its texture. All other state stays: a camera may be in the middle of its picture.
    void DestroyRenderSurface(std::unique_ptr<RenderSurface>& surface);
    /// Draws into these surfaces from now on, into the window for null. False when it did so already.
    bool SetRenderTargets(const RenderSurface* color, const RenderSurface* depth);
    /// That of the surface drawn into now, or of the window.
    RenderTextureFormat GetCurrentColorFormat() const;

    // What was drawn comes back from the current target.
    /// Copies a part to the bottom left of a colour surface.
    void GrabIntoRenderTexture(const RenderSurface& color, const PixelRectangle& rect);
    /// Copies a part into an image, from its pixel (x, y) on. False for formats other than Alpha8, RGB24, RGBA32 and
    /// ARGB32.
    bool ReadbackImage(const ImageView& image, const PixelRectangle& rect, int x, int y);
    /// Reads a part as RGBA32.
    void CaptureScreenshot(const PixelRectangle& rect, uint8_t* pixels);

    // What vertex buffers draw with.
    void DrawIndexed(VertexSource source, const VertexChannelBindings& bindings, const uint16_t* indices,
                     const IndexRange& range);
    /// Draws vertices of client memory in their order. A strip that is joined from several may say, for the statistics,
    /// how many of its triangles count.
    void DrawVertices(VertexSource source, const VertexChannelBindings& bindings, ImmediatePrimitive primitive,
                      int vertexCount, int stripTriangles = 0);
    VertexArrays& GetVertexArrays() { return m_Arrays; }

private:
    template <class DrawCall> void Draw(VertexSource source, const VertexChannelBindings& bindings,
                                        const GfxDeviceStats::DrawSize& size, DrawCall draw);
    void DrawQuads(VertexSource source, const VertexChannelBindings& bindings, int quadCount);
    void ApplyBlendState(const BlendState& state, float alphaReference);
    void ApplyDepthState(const DepthState& state);
    void ApplyRasterState(const RasterState& state);
    void ApplyNormalizationBackface(NormalizationMode mode, bool mirrored);
    void ApplyLightingAndColorMaterial(bool lighting, ColorMaterialMode mode);
    void ApplyColor(const ColorRGBAf& color);
    void ApplyNoFog();

    /// What GL was told last, at first by InvalidateState. Values that no caller sets stand for what it wasn't told
    /// yet.
    struct Sent {
        static constexpr ColorRGBAf kUnknownColor = {-1, -1, -1, -1};
        struct Light {
            bool enabled = false;
            float quadraticAttenuation = -1;
            float spotAngle = -1000;
        };

        const BlendState* blendState = nullptr;
        float alphaReference = 0; ///< that the blend state came with
        bool blending = false;
        BlendFactor sourceFactor = kBlendOne, destinationFactor = kBlendZero;
        bool alphaTesting = false;
        CompareFunction alphaFunction = kCompareAlways;
        float alphaFunctionReference = 0;
        const DepthState* depthState = nullptr;
        const RasterState* rasterState = nullptr;

        bool scissor = false;
        bool multisampling = true;
        NormalizationMode normalization = kNormalizationDisabled;
        bool mirrored = false;
        bool lighting = false;
        ColorMaterialMode colorMaterial = kColorMaterialDisabled;
        MaterialParams material = {kUnknownColor, kUnknownColor, kUnknownColor, kUnknownColor, -1};
        ColorRGBAf color = kUnknownColor;
        ColorRGBAf ambient = kUnknownColor;
        std::array<Light, kMaxVertexLights> lights;
        bool fogEnabled = false;
        FogParams fog = {kFogDisabled, kUnknownColor, -1, -1, -1};
    };

    GfxDeviceStats m_Stats;
    TextureUnits m_Textures{m_Stats};
    VertexArrays m_Arrays{m_Textures};
    DynamicVBO m_DynamicVBO;
    ImmediateGeometry m_Immediate;

    PixelRectangle m_Viewport;
    Matrix4x4f m_View, m_World, m_Projection;
    const RenderSurface* m_ColorTarget = nullptr;
    const RenderSurface* m_DepthTarget = nullptr;
    uint32_t m_Framebuffer = 0; ///< for render textures; made when first needed
    Sent m_Sent;
};

/// Makes the device for the GL context that is current. False when there is none.
bool InitializeGfxDevice();

/// Null in tools, and before start-up.
inline constinit GfxDevice* gGfxDevice = nullptr;
inline GfxDevice& GetGfxDevice() { return *gGfxDevice; }

} // namespace Nuvak
