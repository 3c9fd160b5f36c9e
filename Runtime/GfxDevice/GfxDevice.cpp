#include "Runtime/GfxDevice/GfxDevice.h"

#include "Runtime/GfxDevice/GL.h"
#include "Runtime/Utilities/ConsoleTrace.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <cstring>
#include <deque>
#include <utility>
#include <vector>

namespace Nuvak {

namespace {

constexpr GLenum kCompareFunctions[] = {GL_ALWAYS,  GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                        GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};

// Only some factors are taken on each side, those of GL ES 1.1.
constexpr GLenum kNoFactor = 0xFFFFFFFF;
constexpr GLenum kSourceFactors[] = {GL_ZERO,
                                     GL_ONE,
                                     GL_DST_COLOR,
                                     kNoFactor,
                                     GL_ONE_MINUS_DST_COLOR,
                                     GL_SRC_ALPHA,
                                     kNoFactor,
                                     GL_DST_ALPHA,
                                     GL_ONE_MINUS_DST_ALPHA,
                                     GL_SRC_ALPHA_SATURATE,
                                     GL_ONE_MINUS_SRC_ALPHA};
constexpr GLenum kDestinationFactors[] = {GL_ZERO,
                                          GL_ONE,
                                          kNoFactor,
                                          GL_SRC_COLOR,
                                          kNoFactor,
                                          GL_SRC_ALPHA,
                                          GL_ONE_MINUS_SRC_COLOR,
                                          GL_DST_ALPHA,
                                          GL_ONE_MINUS_DST_ALPHA,
                                          kNoFactor,
                                          GL_ONE_MINUS_SRC_ALPHA};

void SetEnabled(GLenum feature, bool on) { on ? glEnable(feature) : glDisable(feature); }

/// The shared object with this description. There are few, and nobody asks while drawing.
template <class State, class Desc> const State* GetShared(const Desc& desc) {
    static std::deque<State> states;
    const auto found = std::ranges::find(states, desc, &State::desc);
    return found != states.end() ? &*found : &states.emplace_back(State{desc});
}

/// Reports factors that GL doesn't take, and then draws without blending.
bool IsBlending(const BlendStateDesc& desc) {
    if (kDestinationFactors[desc.destinationColor] == kNoFactor) {
        ReportMessage("Blend mode not supported by OpenGLES! Check destination factor");
        return false;
    }
    if (kSourceFactors[desc.sourceColor] == kNoFactor) {
        ReportMessage("Blend mode not supported by OpenGLES! Check source factor");
        return false;
    }
    return desc.sourceColor != kBlendOne || desc.destinationColor != kBlendZero;
}

} // namespace

bool InitializeGfxDevice() {
    if (!glGetString(GL_VERSION)) return false;
    gGraphicsCaps.Init();
    ConsoleTrace("Creating OpenGLES1.x graphics device\n");
    delete std::exchange(gGfxDevice, new GfxDevice);
    return true;
}

GfxDevice::GfxDevice() { InvalidateState(); }

void GfxDevice::InvalidateState() {
    m_Sent = {};
    for (const GLenum feature : {GL_BLEND, GL_ALPHA_TEST, GL_SCISSOR_TEST, GL_NORMALIZE, GL_RESCALE_NORMAL, GL_LIGHTING,
                                 GL_COLOR_MATERIAL, GL_FOG})
        glDisable(feature);
    for (int light = 0; light < kMaxVertexLights; ++light) glDisable(GL_LIGHT0 + light);
    glEnable(GL_MULTISAMPLE);
    glBlendFunc(GL_ONE, GL_ZERO);
    glAlphaFunc(GL_ALWAYS, 0);
    glFrontFace(GL_CW);
    glLightModelf(GL_LIGHT_MODEL_TWO_SIDE, 0);
    glHint(GL_FOG_HINT, GL_NICEST);
    // Pixels come and go without gaps between their rows.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);

    m_Viewport = {};
    SetProjectionMatrix({});
    SetViewMatrix({});
    m_Textures.Invalidate();
    m_Arrays.Invalidate();
}

void GfxDevice::FinishRendering() { glFinish(); }

void GfxDevice::Clear(int flags, const ColorRGBAf& color, float depth, int stencil) {
    GLbitfield buffers = 0;
    if (flags & kClearColorBuffer) {
        if (!m_Sent.blendState || m_Sent.blendState->desc.writeMask != kWriteAll) {
            glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
            m_Sent.blendState = nullptr;
        }
        glClearColor(color.r, color.g, color.b, color.a);
        buffers |= GL_COLOR_BUFFER_BIT;
    }
    if (flags & kClearDepthBuffer) {
        if (!m_Sent.depthState || !m_Sent.depthState->desc.write) {
            glDepthMask(GL_TRUE);
            m_Sent.depthState = nullptr;
        }
        glClearDepth(depth);
        buffers |= GL_DEPTH_BUFFER_BIT;
    }
    if (flags & kClearStencilBuffer) {
        glClearStencil(stencil);
        buffers |= GL_STENCIL_BUFFER_BIT;
    }
    m_Stats.Time(m_Stats.clearTime, [&] { glClear(buffers); });
}

void GfxDevice::SetViewport(const PixelRectangle& viewport) {
    m_Viewport = viewport;
    glViewport(viewport.x, viewport.y, viewport.width, viewport.height);
}

void GfxDevice::SetMultisampling(bool on) {
    if (std::exchange(m_Sent.multisampling, on) != on) SetEnabled(GL_MULTISAMPLE, on);
}

void GfxDevice::SetScissorRect(const PixelRectangle& rect) {
    if (!m_Sent.scissor) glEnable(GL_SCISSOR_TEST);
    m_Sent.scissor = true;
    glScissor(rect.x, rect.y, rect.width, rect.height);
}

void GfxDevice::DisableScissor() {
    if (m_Sent.scissor) glDisable(GL_SCISSOR_TEST);
    m_Sent.scissor = false;
}

const BlendState* GfxDevice::CreateBlendState(const BlendStateDesc& desc) { return GetShared<BlendState>(desc); }
const DepthState* GfxDevice::CreateDepthState(const DepthStateDesc& desc) { return GetShared<DepthState>(desc); }
const RasterState* GfxDevice::CreateRasterState(const RasterStateDesc& desc) { return GetShared<RasterState>(desc); }

void GfxDevice::ApplyBlendState(const BlendState& state, float alphaReference) {
    const BlendStateDesc& desc = state.desc;
    if (!m_Sent.blendState || m_Sent.blendState->desc.writeMask != desc.writeMask)
        glColorMask((desc.writeMask & kWriteRed) != 0, (desc.writeMask & kWriteGreen) != 0,
                    (desc.writeMask & kWriteBlue) != 0, (desc.writeMask & kWriteAlpha) != 0);

    const bool blending = IsBlending(desc);
    if (blending != m_Sent.blending) SetEnabled(GL_BLEND, blending);
    if (blending && (desc.sourceColor != m_Sent.sourceFactor || desc.destinationColor != m_Sent.destinationFactor)) {
        glBlendFunc(kSourceFactors[desc.sourceColor], kDestinationFactors[desc.destinationColor]);
        m_Sent.sourceFactor = desc.sourceColor;
        m_Sent.destinationFactor = desc.destinationColor;
    }

    // PowerVR chips are much slower with an alpha test, and nobody sees what this one drops.
    const bool testing = desc.alphaTest != kCompareDisabled &&
                         !(gGraphicsCaps.isPowerVR && desc.alphaTest == kCompareGreater && alphaReference <= 0.01f);
    if (testing != m_Sent.alphaTesting) SetEnabled(GL_ALPHA_TEST, testing);
    if (testing && (desc.alphaTest != m_Sent.alphaFunction || alphaReference != m_Sent.alphaFunctionReference)) {
        glAlphaFunc(kCompareFunctions[desc.alphaTest], alphaReference);
        m_Sent.alphaFunction = desc.alphaTest;
        m_Sent.alphaFunctionReference = alphaReference;
    }

    m_Sent.blendState = &state;
    m_Sent.alphaReference = alphaReference;
    m_Sent.blending = blending;
    m_Sent.alphaTesting = testing;
}

void GfxDevice::ApplyDepthState(const DepthState& state) {
    const DepthStateDesc* before = m_Sent.depthState ? &m_Sent.depthState->desc : nullptr;
    if (!before || before->function != state.desc.function) {
        SetEnabled(GL_DEPTH_TEST, state.desc.function != kCompareDisabled);
        glDepthFunc(kCompareFunctions[state.desc.function]);
    }
    if (!before || before->write != state.desc.write) glDepthMask(state.desc.write);
    m_Sent.depthState = &state;
}

void GfxDevice::ApplyRasterState(const RasterState& state) {
    const RasterStateDesc& now = state.desc;
    const RasterStateDesc* before = m_Sent.rasterState ? &m_Sent.rasterState->desc : nullptr;
    if (!before || before->cullMode != now.cullMode) {
        SetEnabled(GL_CULL_FACE, now.cullMode != kCullOff);
        if (now.cullMode != kCullOff) glCullFace(now.cullMode == kCullFront ? GL_FRONT : GL_BACK);
    }
    if (!before || before->depthBias != now.depthBias || before->slopeScaledDepthBias != now.slopeScaledDepthBias) {
        SetEnabled(GL_POLYGON_OFFSET_FILL, now.depthBias != 0 || now.slopeScaledDepthBias != 0);
        glPolygonOffset(now.slopeScaledDepthBias, static_cast<float>(now.depthBias));
    }
    m_Sent.rasterState = &state;
}

void GfxDevice::SetViewMatrix(const Matrix4x4f& matrix) {
    m_View = matrix;
    m_World = {};
    glLoadMatrixf(matrix.m);
}

void GfxDevice::SetWorldMatrix(const Matrix4x4f& matrix) {
    m_World = matrix;
    glLoadMatrixf((m_View * matrix).m);
}

void GfxDevice::SetProjectionMatrix(const Matrix4x4f& matrix) {
    m_Projection = matrix;
    glMatrixMode(GL_PROJECTION);
    glLoadMatrixf(matrix.m);
    glMatrixMode(GL_MODELVIEW);
}

void GfxDevice::ApplyNormalizationBackface(NormalizationMode mode, bool mirrored) {
    if (mode != m_Sent.normalization) {
        SetEnabled(GL_NORMALIZE, mode == kNormalizationFull);
        SetEnabled(GL_RESCALE_NORMAL, mode == kNormalizationRescale);
    }
    if (mirrored != m_Sent.mirrored) glFrontFace(mirrored ? GL_CCW : GL_CW);
    m_Sent.normalization = mode;
    m_Sent.mirrored = mirrored;
}

void GfxDevice::ApplyLightingAndColorMaterial(bool lighting, ColorMaterialMode mode) {
    if (mode == kColorMaterialEmission)
        ReportMessage("Unsupported color material mode (only AmbientAndDiffuse is supported by OpenGLES)!");
    if (lighting != m_Sent.lighting) SetEnabled(GL_LIGHTING, lighting);
    if (mode != m_Sent.colorMaterial) {
        SetEnabled(GL_COLOR_MATERIAL, mode != kColorMaterialDisabled);
        // The vertex colours went into the material, or are about to.
        m_Sent.material.ambient = m_Sent.material.diffuse = Sent::kUnknownColor;
    }
    m_Sent.lighting = lighting;
    m_Sent.colorMaterial = mode;
}

void GfxDevice::SetMaterial(const MaterialParams& material) {
    const auto send = [](GLenum name, const ColorRGBAf& color, ColorRGBAf& sent) {
        if (std::memcmp(&color, &sent, sizeof color) == 0) return;
        glMaterialfv(GL_FRONT_AND_BACK, name, &color.r);
        sent = color;
    };
    if (m_Sent.colorMaterial == kColorMaterialDisabled) {
        send(GL_AMBIENT, material.ambient, m_Sent.material.ambient);
        send(GL_DIFFUSE, material.diffuse, m_Sent.material.diffuse);
    }
    send(GL_SPECULAR, material.specular, m_Sent.material.specular);
    send(GL_EMISSION, material.emission, m_Sent.material.emission);
    if (material.shininess != m_Sent.material.shininess) {
        glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, ClampToUnitRange(material.shininess) * 128);
        m_Sent.material.shininess = material.shininess;
    }
}

void GfxDevice::ApplyColor(const ColorRGBAf& color) {
    glColor4f(color.r, color.g, color.b, color.a);
    m_Sent.color = color;
}

void GfxDevice::SetAmbient(const ColorRGBAf& color) {
    if (color == m_Sent.ambient) return;
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, &color.r);
    m_Sent.ambient = color;
}

void GfxDevice::SetLight(int index, const VertexLightData& data) {
    const GLenum name = GL_LIGHT0 + index;
    Sent::Light& light = m_Sent.lights[index];
    if (!light.enabled) glEnable(name);
    light.enabled = true;

    // GL wants to know where a directional light comes from, and puts both vectors where the matrices say now.
    const Vector4f position = data.position.w != 0 ? data.position : -data.position;
    glLightfv(name, GL_POSITION, &position.x);
    if (data.spotAngle != -1) glLightfv(name, GL_SPOT_DIRECTION, &data.spotDirection.x);
    glLightfv(name, GL_DIFFUSE, &data.color.r);
    glLightfv(name, GL_SPECULAR, &data.color.r);

    if (data.quadraticAttenuation != light.quadraticAttenuation) {
        glLightf(name, GL_QUADRATIC_ATTENUATION, data.quadraticAttenuation);
        light.quadraticAttenuation = data.quadraticAttenuation;
    }
    if (data.spotAngle != light.spotAngle) {
        glLightf(name, GL_SPOT_CUTOFF, data.spotAngle == -1 ? 180 : data.spotAngle * 0.5f);
        if (data.spotAngle != -1) glLightf(name, GL_SPOT_EXPONENT, 18 - 0.1f * data.spotAngle);
        light.spotAngle = data.spotAngle;
    }
}

void GfxDevice::DisableLights(int firstIndex) {
    for (int index = firstIndex; index < kMaxVertexLights; ++index) {
        if (m_Sent.lights[index].enabled) glDisable(GL_LIGHT0 + index);
        m_Sent.lights[index].enabled = false;
    }
}

void GfxDevice::EnableFog(const FogParams& fog) {
    constexpr GLenum kModes[] = {0, GL_LINEAR, GL_EXP, GL_EXP2};
    if (!m_Sent.fogEnabled) glEnable(GL_FOG);
    if (fog.mode != m_Sent.fog.mode) glFogf(GL_FOG_MODE, static_cast<float>(kModes[fog.mode]));
    if (fog.start != m_Sent.fog.start) glFogf(GL_FOG_START, fog.start);
    if (fog.end != m_Sent.fog.end) glFogf(GL_FOG_END, fog.end);
    if (fog.density != m_Sent.fog.density) glFogf(GL_FOG_DENSITY, fog.density);
    if (fog.color != m_Sent.fog.color) glFogfv(GL_FOG_COLOR, &fog.color.r);
    m_Sent.fog = fog;
    m_Sent.fogEnabled = true;
}

void GfxDevice::ApplyNoFog() {
    glDisable(GL_FOG);
    m_Sent.fogEnabled = false;
}

bool GfxDevice::SupportsTextureCombiners(std::span<const TextureStage> stages) {
    return stages.size() <= static_cast<size_t>(gGraphicsCaps.maxTextureUnits) &&
           std::ranges::none_of(stages, [](const TextureStage& stage) {
               return stage.color.operation >= kCombineMultiplyAdd || stage.alpha.operation >= kCombineMultiplyAdd;
           });
}

template <class DrawCall> void GfxDevice::Draw(VertexSource source, const VertexChannelBindings& bindings,
                                               const GfxDeviceStats::DrawSize& size, DrawCall draw) {
    const bool hadColors = m_Arrays.HasColors();
    m_Arrays.Use(source, bindings);
    // GL leaves open what its current colour is after a draw with colours from the vertices.
    if (hadColors && !m_Arrays.HasColors()) ApplyColor(m_Sent.color);
    m_Textures.LoadMatrices(m_View, m_World);
    m_Stats.Time(m_Stats.drawTime, draw);
    m_Stats.AddDraw(size);
}

void GfxDevice::DrawIndexed(VertexSource source, const VertexChannelBindings& bindings, const uint16_t* indices,
                            const IndexRange& range) {
    const int triangles = range.isTriStrip ? range.indexCount - 2 : range.indexCount / 3;
    Draw(source, bindings, {range.triangleCount, triangles, range.vertexCount}, [&] {
        glDrawElements(range.isTriStrip ? GL_TRIANGLE_STRIP : GL_TRIANGLES, range.indexCount, GL_UNSIGNED_SHORT,
                       indices + range.firstByte / sizeof *indices);
    });
}

void GfxDevice::DrawVertices(VertexSource source, const VertexChannelBindings& bindings, ImmediatePrimitive primitive,
                             int vertexCount, int stripTriangles) {
    const auto draw = [&](GLenum mode, int primitiveCount) {
        Draw(source, bindings, {stripTriangles > 0 ? stripTriangles : primitiveCount, primitiveCount, vertexCount},
             [&] { glDrawArrays(mode, 0, vertexCount); });
    };
    switch (primitive) {
    case kImmediateTriangles: draw(GL_TRIANGLES, vertexCount / 3); break;
    case kImmediateTriangleStrip: draw(GL_TRIANGLE_STRIP, vertexCount - 2); break;
    case kImmediateQuads: DrawQuads(source, bindings, vertexCount / 4); break;
    case kImmediateLines: draw(GL_LINES, vertexCount / 2); break;
    }
}

void GfxDevice::DrawQuads(VertexSource source, const VertexChannelBindings& bindings, int quadCount) {
    // As many as 16-bit indices reach. More go into further draws.
    constexpr int kMaxQuads = 65536 / 4;
    static const std::vector<uint16_t> kIndices = [] {
        std::vector<uint16_t> indices;
        indices.reserve(kMaxQuads * 6);
        for (int first = 0; first < kMaxQuads * 4; first += 4)
            for (const int corner : {1, 2, 0, 2, 3, 0}) indices.push_back(static_cast<uint16_t>(first + corner));
        return indices;
    }();
    for (; quadCount > 0; quadCount -= kMaxQuads) {
        const int drawn = std::min(quadCount, kMaxQuads);
        DrawIndexed(source, bindings, kIndices.data(), {0, drawn * 6, false, drawn * 2, 0, drawn * 4});
        source.clientMemory += static_cast<ptrdiff_t>(drawn) * 4 * GetVertexStride(source.channelMask);
    }
}

} // namespace Nuvak
