#include "Runtime/GfxDevice/GfxDevice.h"

#include "Runtime/GfxDevice/GLExtensions.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <vector>

namespace {

constexpr GLenum kCompareFunctions[] = {GL_ALWAYS,  GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                        GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};

// GL ES 1.1 takes only some factors on each side.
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

/// What GL can't have been told, so that the next value differs.
constexpr ColorRGBAf kUnknownColor = {-1, -1, -1, -1};

void SetEnabled(GLenum feature, bool on) { on ? glEnable(feature) : glDisable(feature); }

/// The object with this description, made when there is none. There are few, and nobody asks while drawing.
template <class State, class Desc> const State* FindOrAdd(std::deque<State>& states, const Desc& desc) {
    const auto found = std::ranges::find(states, desc, &State::desc);
    return found != states.end() ? &*found : &states.emplace_back(State{desc});
}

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

std::unique_ptr<GfxDevice> s_Device;

} // namespace

bool InitializeGfxDevice() {
    if (!glGetString(GL_VERSION)) return false;
    gGL.Load();
    gGraphicsCaps.InitGLES();
    ConsolePrintf("Creating OpenGLES1.x graphics device\n");
    s_Device = std::make_unique<GfxDevice>();
    return true;
}

bool HasGfxDevice() { return s_Device != nullptr; }
GfxDevice& GetGfxDevice() { return *s_Device; }

GfxDevice::GfxDevice() { InvalidateState(); }

void GfxDevice::InvalidateState() {
    m_Textures.Invalidate();
    m_Arrays.Invalidate();

    m_BlendState = nullptr;
    m_DepthState = nullptr;
    m_RasterState = nullptr;
    m_Viewport = {};
    SetProjectionMatrix({});
    SetViewMatrix({});

    for (const GLenum feature :
         {GL_SCISSOR_TEST, GL_LIGHTING, GL_COLOR_MATERIAL, GL_NORMALIZE, GL_RESCALE_NORMAL, GL_FOG})
        glDisable(feature);
    m_Scissor = m_Lighting = false;
    m_ColorMaterial = kColorMaterialDisabled;
    m_Normalization = kNormalizationDisabled;
    m_Mirrored = false;
    glFrontFace(GL_CW);

    m_Material = {kUnknownColor, kUnknownColor, kUnknownColor, kUnknownColor, -1};
    m_Color = m_Ambient = kUnknownColor;
    glLightModelf(GL_LIGHT_MODEL_TWO_SIDE, 0);
    m_Lights.fill({.enabled = true});
    DisableLights(0);

    m_Fog = {kFogDisabled, kUnknownColor, -1, -1, -1};
    glHint(GL_FOG_HINT, GL_NICEST);

    // Pixels come and go without gaps between their rows.
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
}

void GfxDevice::FinishRendering() { glFinish(); }

void GfxDevice::Clear(int flags, const ColorRGBAf& color, float depth, int stencil) {
    GLbitfield buffers = 0;
    if (flags & kClearColorBuffer) {
        if (!m_BlendState || m_BlendState->desc.writeMask != kWriteAll) {
            glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
            m_BlendState = nullptr;
        }
        glClearColor(color.r, color.g, color.b, color.a);
        buffers |= GL_COLOR_BUFFER_BIT;
    }
    if (flags & kClearDepthBuffer) {
        if (!m_DepthState || !m_DepthState->desc.write) {
            glDepthMask(GL_TRUE);
            m_DepthState = nullptr;
        }
        glClearDepthf(depth);
        buffers |= GL_DEPTH_BUFFER_BIT;
    }
    if (flags & kClearStencilBuffer) {
        glClearStencil(stencil);
        buffers |= GL_STENCIL_BUFFER_BIT;
    }
    glClear(buffers);
}

void GfxDevice::SetViewport(const PixelRectangle& viewport) {
    m_Viewport = viewport;
    glViewport(viewport.x, viewport.y, viewport.width, viewport.height);
}

void GfxDevice::SetScissorRect(const PixelRectangle& rect) {
    if (!m_Scissor) glEnable(GL_SCISSOR_TEST);
    m_Scissor = true;
    glScissor(rect.x, rect.y, rect.width, rect.height);
}

void GfxDevice::DisableScissor() {
    if (m_Scissor) glDisable(GL_SCISSOR_TEST);
    m_Scissor = false;
}

const BlendState* GfxDevice::CreateBlendState(const BlendStateDesc& desc) { return FindOrAdd(m_BlendStates, desc); }
const DepthState* GfxDevice::CreateDepthState(const DepthStateDesc& desc) { return FindOrAdd(m_DepthStates, desc); }
const RasterState* GfxDevice::CreateRasterState(const RasterStateDesc& desc) { return FindOrAdd(m_RasterStates, desc); }

void GfxDevice::ApplyBlendState(const BlendState& state, float alphaReference) {
    const BlendStateDesc& now = state.desc;
    const BlendStateDesc* before = m_BlendState ? &m_BlendState->desc : nullptr;
    if (!before || before->writeMask != now.writeMask)
        glColorMask((now.writeMask & kWriteRed) != 0, (now.writeMask & kWriteGreen) != 0,
                    (now.writeMask & kWriteBlue) != 0, (now.writeMask & kWriteAlpha) != 0);

    if (!before || before->sourceColor != now.sourceColor || before->destinationColor != now.destinationColor) {
        const bool blending = IsBlending(now);
        SetEnabled(GL_BLEND, blending);
        if (blending) glBlendFunc(kSourceFactors[now.sourceColor], kDestinationFactors[now.destinationColor]);
    }

    // PowerVR chips are much slower with an alpha test, and nobody sees what this one drops.
    const bool testing = now.alphaTest != kCompareDisabled &&
                         !(gGraphicsCaps.isPowerVR && now.alphaTest == kCompareGreater && alphaReference <= 0.01f);
    if (!before || before->alphaTest != now.alphaTest || m_AlphaReference != alphaReference) {
        SetEnabled(GL_ALPHA_TEST, testing);
        if (testing) glAlphaFunc(kCompareFunctions[now.alphaTest], alphaReference);
    }
    m_BlendState = &state;
    m_AlphaReference = alphaReference;
}

void GfxDevice::ApplyDepthState(const DepthState& state) {
    const DepthStateDesc* before = m_DepthState ? &m_DepthState->desc : nullptr;
    if (!before || before->function != state.desc.function) {
        SetEnabled(GL_DEPTH_TEST, state.desc.function != kCompareDisabled);
        glDepthFunc(kCompareFunctions[state.desc.function]);
    }
    if (!before || before->write != state.desc.write) glDepthMask(state.desc.write);
    m_DepthState = &state;
}

void GfxDevice::ApplyRasterState(const RasterState& state) {
    const RasterStateDesc& now = state.desc;
    const RasterStateDesc* before = m_RasterState ? &m_RasterState->desc : nullptr;
    if (!before || before->cullMode != now.cullMode) {
        SetEnabled(GL_CULL_FACE, now.cullMode != kCullOff);
        if (now.cullMode != kCullOff) glCullFace(now.cullMode == kCullFront ? GL_FRONT : GL_BACK);
    }
    if (!before || before->depthBias != now.depthBias || before->slopeScaledDepthBias != now.slopeScaledDepthBias) {
        SetEnabled(GL_POLYGON_OFFSET_FILL, now.depthBias != 0 || now.slopeScaledDepthBias != 0);
        glPolygonOffset(now.slopeScaledDepthBias, static_cast<float>(now.depthBias));
    }
    m_RasterState = &state;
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
    if (mode != m_Normalization) {
        SetEnabled(GL_NORMALIZE, mode == kNormalizationFull);
        SetEnabled(GL_RESCALE_NORMAL, mode == kNormalizationRescale);
    }
    if (mirrored != m_Mirrored) glFrontFace(mirrored ? GL_CCW : GL_CW);
    m_Normalization = mode;
    m_Mirrored = mirrored;
}

void GfxDevice::ApplyLightingAndColorMaterial(bool lighting, ColorMaterialMode mode) {
    if (mode == kColorMaterialEmission)
        ReportMessage("Unsupported color material mode (only AmbientAndDiffuse is supported by OpenGLES)!");
    if (lighting != m_Lighting) SetEnabled(GL_LIGHTING, lighting);
    if (mode != m_ColorMaterial) {
        SetEnabled(GL_COLOR_MATERIAL, mode != kColorMaterialDisabled);
        // The vertex colours went into the material, or are about to.
        m_Material.ambient = m_Material.diffuse = kUnknownColor;
    }
    m_Lighting = lighting;
    m_ColorMaterial = mode;
}

void GfxDevice::SetMaterial(const MaterialParams& material) {
    const auto send = [](GLenum name, const ColorRGBAf& color, ColorRGBAf& sent) {
        if (color == sent) return;
        glMaterialfv(GL_FRONT_AND_BACK, name, &color.r);
        sent = color;
    };
    if (m_ColorMaterial == kColorMaterialDisabled) {
        send(GL_AMBIENT, material.ambient, m_Material.ambient);
        send(GL_DIFFUSE, material.diffuse, m_Material.diffuse);
    }
    send(GL_SPECULAR, material.specular, m_Material.specular);
    send(GL_EMISSION, material.emission, m_Material.emission);
    if (material.shininess != m_Material.shininess) {
        glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, ClampToUnitRange(material.shininess) * 128);
        m_Material.shininess = material.shininess;
    }
}

void GfxDevice::SetColor(const ColorRGBAf& color) {
    m_Immediate.SetColor(color);
    if (color == m_Color) return;
    glColor4f(color.r, color.g, color.b, color.a);
    m_Color = color;
}

void GfxDevice::SetAmbient(const ColorRGBAf& color) {
    if (color == m_Ambient) return;
    glLightModelfv(GL_LIGHT_MODEL_AMBIENT, &color.r);
    m_Ambient = color;
}

void GfxDevice::SetLight(int index, const VertexLightData& data) {
    const GLenum name = GL_LIGHT0 + index;
    Light& light = m_Lights[index];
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
        if (m_Lights[index].enabled) glDisable(GL_LIGHT0 + index);
        m_Lights[index].enabled = false;
    }
}

void GfxDevice::EnableFog(const FogParams& fog) {
    constexpr GLenum kModes[] = {0, GL_LINEAR, GL_EXP, GL_EXP2};
    if (fog.mode != m_Fog.mode) {
        if (m_Fog.mode == kFogDisabled) glEnable(GL_FOG);
        glFogf(GL_FOG_MODE, static_cast<float>(kModes[fog.mode]));
    }
    if (fog.start != m_Fog.start) glFogf(GL_FOG_START, fog.start);
    if (fog.end != m_Fog.end) glFogf(GL_FOG_END, fog.end);
    if (fog.density != m_Fog.density) glFogf(GL_FOG_DENSITY, fog.density);
    if (fog.color != m_Fog.color) glFogfv(GL_FOG_COLOR, &fog.color.r);
    m_Fog = fog;
}

void GfxDevice::DisableFog() {
    if (m_Fog.mode != kFogDisabled) glDisable(GL_FOG);
    m_Fog.mode = kFogDisabled;
}

bool GfxDevice::SupportsTextureCombiners(std::span<const TextureStage> stages) {
    return stages.size() <= static_cast<size_t>(gGraphicsCaps.maxTextureUnits) &&
           std::ranges::none_of(stages, [](const TextureStage& stage) {
               return stage.color.operation >= kCombineMultiplyAdd || stage.alpha.operation >= kCombineMultiplyAdd;
           });
}

void GfxDevice::Draw(const VertexSource& source, const VertexChannelBindings& bindings, const Primitives& primitives) {
    using Clock = std::chrono::steady_clock;
    m_Arrays.Use(source, bindings);
    m_Textures.LoadMatrices(m_View, m_World);
    const Clock::time_point start = m_Stats.IsTiming() ? Clock::now() : Clock::time_point();
    if (primitives.indices)
        glDrawElements(primitives.mode, primitives.count, GL_UNSIGNED_SHORT, primitives.indices);
    else
        glDrawArrays(primitives.mode, 0, primitives.count);
    if (m_Stats.IsTiming()) m_Stats.drawTime += Clock::now() - start;
    m_Stats.AddDraw(primitives.primitiveCount, primitives.vertexCount);
}

void GfxDevice::DrawQuads(const VertexSource& source, const VertexChannelBindings& bindings, int vertexCount) {
    // As many quads as 16-bit indices reach.
    constexpr int kMaxQuads = 65536 / 4;
    static const std::vector<uint16_t> kIndices = [] {
        std::vector<uint16_t> indices;
        indices.reserve(kMaxQuads * 6);
        for (int first = 0; first < kMaxQuads * 4; first += 4)
            for (const int corner : {1, 2, 0, 2, 3, 0}) indices.push_back(static_cast<uint16_t>(first + corner));
        return indices;
    }();
    VertexSource rest = source;
    for (int quads = vertexCount / 4; quads > 0; quads -= kMaxQuads) {
        const int drawn = std::min(quads, kMaxQuads);
        Draw(rest, bindings, {GL_TRIANGLES, drawn * 6, kIndices.data(), drawn * 2, drawn * 4});
        rest.clientMemory += static_cast<ptrdiff_t>(drawn) * 4 * GetVertexStride(source.channelMask);
    }
}
