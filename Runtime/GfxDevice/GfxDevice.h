// Everything is drawn through the one graphics device, which stands on OpenGL ES 1.1. It remembers what it told GL last
// and sends only what changes. Code that calls GL itself has to call InvalidateState afterwards.
//
// Only the main thread may use it, but for CreateTextureID.
#pragma once

#include "Runtime/GfxDevice/DynamicVBO.h"
#include "Runtime/GfxDevice/FixedFunction.h"
#include "Runtime/GfxDevice/GfxDeviceStats.h"
#include "Runtime/GfxDevice/RenderStates.h"
#include "Runtime/GfxDevice/RenderSurface.h"
#include "Runtime/GfxDevice/TextureStage.h"
#include "Runtime/GfxDevice/VBO.h"

#include <memory>
#include <span>

/// In pixels, counted from the bottom left.
struct RectInt {
    int x = 0, y = 0, width = 0, height = 0;

    bool operator==(const RectInt&) const = default;
};

enum ClearFlags { kClearColor = 1, kClearDepth = 2, kClearStencil = 4, kClearAll = 7 };

enum ImmediatePrimitive { kImmediateTriangles, kImmediateTriangleStrip, kImmediateQuads, kImmediateLines };

class GfxDevice {
public:
    /// Makes GL forget what it was told: lights, fog and textures off, matrices at identity, no viewport.
    void InvalidateState();
    /// Waits until everything is drawn.
    void FinishRendering();

    GfxDeviceStats& GetStats();

    void Clear(int flags, const ColorRGBAf& color, float depth = 1, int stencil = 0);
    void SetViewport(const RectInt& viewport);
    const RectInt& GetViewport() const;
    /// Nothing outside of `rect` is drawn or cleared until DisableScissor.
    void SetScissorRect(const RectInt& rect);
    void DisableScissor();

    // Equal descriptions give the same object.
    const BlendState* CreateBlendState(const BlendStateDesc& desc);
    const DepthState* CreateDepthState(const DepthStateDesc& desc);
    const RasterState* CreateRasterState(const RasterStateDesc& desc);
    void SetBlendState(const BlendState* state, float alphaReference);
    void SetDepthState(const DepthState* state);
    void SetRasterState(const RasterState* state);

    /// Also resets the world matrix to identity.
    void SetViewMatrix(const Matrix4x4f& matrix);
    void SetWorldMatrix(const Matrix4x4f& matrix);
    void SetProjectionMatrix(const Matrix4x4f& matrix);
    const Matrix4x4f& GetViewMatrix() const;
    const Matrix4x4f& GetWorldMatrix() const;
    const Matrix4x4f& GetProjectionMatrix() const;
    /// What the world matrix does to normals, and whether it mirrors, so that front faces turn counter-clockwise.
    void SetNormalizationBackface(NormalizationMode mode, bool mirrored);

    void SetLightingAndColorMaterial(bool lighting, ColorMaterialMode mode);
    void SetMaterial(const MaterialParams& material);
    void SetColor(const ColorRGBAf& color);
    void SetAmbient(const ColorRGBAf& color);
    void SetLight(int index, const VertexLightData& light);
    /// Turns off this light and all behind it.
    void DisableLights(int firstIndex);
    void EnableFog(const FogParams& fog);
    void DisableFog();

    /// Whether the device can run a pass with these combiners.
    static bool SupportsTextureCombiners(std::span<const TextureStage> stages);
    /// Binds one stage to each texture unit and turns the other units off.
    void SetTextureCombiners(std::span<const TextureStage> stages);
    // Whether a texture in use takes its coordinates from the positions or normals of the object. Such objects can't be
    // drawn in one batch with others.
    bool IsPositionRequiredForTexGen() const;
    bool IsNormalRequiredForTexGen() const;

    DynamicVBO& GetDynamicVBO();

    // A few vertices without a buffer. Each takes the colour and the coordinates given last.
    void ImmediateBegin(ImmediatePrimitive primitive);
    void ImmediateColor(float r, float g, float b, float a);
    void ImmediateTexCoordAll(float u, float v);
    void ImmediateVertex(float x, float y, float z);
    void ImmediateEnd();

    /// The name of a texture that doesn't exist yet. Any thread may ask, with or without a device.
    static int CreateTextureID();
    void DeleteTexture(int textureID);

    // A surface that the device can't make is null.
    std::unique_ptr<RenderSurface> CreateRenderColorSurface(int textureID, int width, int height,
                                                            RenderTextureFormat format);
    std::unique_ptr<RenderSurface> CreateRenderDepthSurface(int width, int height, DepthBufferFormat format);
    /// Deletes the surface with its texture and invalidates all state.
    void DestroyRenderSurface(std::unique_ptr<RenderSurface>& surface);
    /// Draws into these surfaces from now on, into the window for null. False when it did so already.
    bool SetRenderTargets(const RenderSurface* color, const RenderSurface* depth);
    /// Copies a part of what was drawn to the corner of a colour surface.
    void GrabIntoRenderTexture(const RenderSurface& color, const RectInt& rect);
};

/// Makes the device for the GL context that is current. False when there is none.
bool InitializeGfxDevice();
GfxDevice& GetGfxDevice();
