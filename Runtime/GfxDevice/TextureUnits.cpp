#include "Runtime/GfxDevice/TextureUnits.h"

#include "Runtime/GfxDevice/GL.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <bit>

namespace Nuvak {

namespace {

void SetBit(uint32_t& mask, int bit, bool on) { mask = (mask & ~(1u << bit)) | (uint32_t{on} << bit); }

GLenum SourceOf(uint8_t source) {
    constexpr GLenum kSources[] = {GL_PREVIOUS, GL_TEXTURE, GL_CONSTANT, GL_PRIMARY_COLOR};
    return kSources[source & 3];
}

GLenum OperandOf(uint8_t source) {
    constexpr GLenum kOperands[] = {GL_SRC_COLOR, GL_SRC_ALPHA, GL_ONE_MINUS_SRC_COLOR, GL_ONE_MINUS_SRC_ALPHA};
    return kOperands[source >> 2 & 3];
}

bool IsLerp(CombinerWord word) { return word.operation & 0x80; }

/// Alphas have no dot product: the first source stands for it.
CombinerWord WithoutDotProduct(CombinerWord word) {
    if (word.operation == kCombineDot3 || word.operation == kCombineDot3RGBA) word.operation = kCombineReplace;
    return word;
}

/// The names of one channel's combiner parameters. GL numbers its three sources, and its three operands, in a row.
struct CombinerNames {
    GLenum combine, source, operand, scale;
};

void SendCombiner(const CombinerNames& names, CombinerWord word, uint8_t alphaOnly) {
    constexpr GLenum kOperations[] = {GL_REPLACE,  GL_MODULATE,    GL_ADD,      GL_ADD_SIGNED,
                                      GL_SUBTRACT, GL_INTERPOLATE, GL_DOT3_RGB, GL_DOT3_RGBA};
    const auto send = [](GLenum name, GLenum value) { glTexEnvi(GL_TEXTURE_ENV, name, static_cast<GLint>(value)); };
    const auto sendSource = [&](int index, uint8_t source) {
        send(names.source + index, SourceOf(source));
        send(names.operand + index, OperandOf(source));
    };
    send(names.combine, IsLerp(word) ? GL_INTERPOLATE : kOperations[word.operation & 7]);
    sendSource(0, word.sourceA | alphaOnly);
    sendSource(1, word.sourceB | alphaOnly);
    if (IsLerp(word)) sendSource(2, word.operation | kSourceAlpha);
    glTexEnvf(GL_TEXTURE_ENV, names.scale, word.scale);
}

/// Turns normals in the object's space into the coordinates of a sphere map: those of -1 to 1 as the eye sees them
/// become 0 to 1.
Matrix4x4f SphereMapMatrix(Matrix4x4f modelView) {
    modelView.SetPosition(Vector3f::kZero);
    const float scale = 0.5f / modelView.GetColumn(0).Length();
    return Matrix4x4f().SetScale({scale, scale, 0}).SetPosition({0.5f, 0.5f, 0}) * modelView;
}

} // namespace

void TextureUnits::Invalidate() {
    m_UnitCount = gGraphicsCaps.maxTextureUnits;
    m_Active = -1;
    for (int unit = 0; unit < m_UnitCount; ++unit) {
        Activate(unit);
        glDisable(GL_TEXTURE_2D);
        glTexEnvi(GL_TEXTURE_ENV, GL_TEXTURE_ENV_MODE, GL_COMBINE);
    }
    m_Units.fill({});
    m_Enabled = m_FromPositions = m_FromNormals = m_FollowingObject = 0;
    m_ChangedMatrices = ~0u;
}

void TextureUnits::Activate(int unit) {
    if (m_Active == unit) return;
    glActiveTexture(GL_TEXTURE0 + unit);
    m_Active = unit;
}

void TextureUnits::Bind(int unit, int textureID) {
    Activate(unit);
    if (m_Units[unit].textureID == textureID) return;
    glBindTexture(GL_TEXTURE_2D, textureID);
    m_Units[unit].textureID = textureID;
    ++m_Stats.textureBinds;
}

void TextureUnits::BindToChange(int textureID) { Bind(0, textureID); }

void TextureUnits::Enable(int unit) {
    Activate(unit);
    glEnable(GL_TEXTURE_2D);
    m_Enabled |= 1u << unit;
}

void TextureUnits::Forget(int textureID) {
    for (Unit& unit : m_Units)
        if (unit.textureID == textureID) unit.textureID = -1;
}

void TextureUnits::SetCoordinates(int unit, TexGenMode mode, const Matrix4x4f* matrix) {
    if (mode == kTexGenCubeReflect || mode == kTexGenCubeNormal) {
        ReportMessage("TexGen cube modes are not supported by OpenGLES!");
        mode = kTexGenDisabled;
        matrix = nullptr;
    }
    Unit& state = m_Units[unit];
    if (state.texGen != mode) {
        state.texGen = mode;
        SetBit(m_FromPositions, unit, mode == kTexGenObjectLinear || mode == kTexGenEyeLinear);
        SetBit(m_FromNormals, unit, mode == kTexGenSphereMap);
        SetBit(m_FollowingObject, unit, mode == kTexGenSphereMap || mode == kTexGenEyeLinear);
        m_ChangedMatrices |= 1u << unit;
    }
    if (!matrix && state.identity) return;
    if (matrix && !state.identity && state.matrix == *matrix) return;
    state.identity = !matrix;
    state.matrix = matrix ? *matrix : Matrix4x4f();
    m_ChangedMatrices |= 1u << unit;
}

void TextureUnits::SetCombiners(int unit, CombinerWord color, CombinerWord alpha) {
    constexpr CombinerNames kColor = {GL_COMBINE_RGB, GL_SRC0_RGB, GL_OPERAND0_RGB, GL_RGB_SCALE};
    constexpr CombinerNames kAlpha = {GL_COMBINE_ALPHA, GL_SRC0_ALPHA, GL_OPERAND0_ALPHA, GL_ALPHA_SCALE};
    Unit& state = m_Units[unit];
    Activate(unit);
    if (state.color != color) SendCombiner(kColor, color, 0);
    if (state.alpha != alpha) SendCombiner(kAlpha, WithoutDotProduct(alpha), kSourceAlpha);
    state.color = color;
    state.alpha = alpha;
}

void TextureUnits::Apply(std::span<const TextureStage> stages) {
    const int count = std::min(static_cast<int>(stages.size()), m_UnitCount);
    for (int unit = 0; unit < count; ++unit) {
        const TextureStage& stage = stages[unit];
        Unit& state = m_Units[unit];
        if (state.textureID == stage.textureID)
            ++m_Stats.redundantTextureBinds;
        else
            Bind(unit, stage.textureID);
        if (!(m_Enabled & 1u << unit)) Enable(unit);
        if (stage.texGen != state.texGen || stage.matrix || !state.identity)
            SetCoordinates(unit, stage.texGen, stage.matrix);
        if (stage.color != state.color || stage.alpha != state.alpha) SetCombiners(unit, stage.color, stage.alpha);
        if (stage.hasConstantColor && stage.constantColor != state.constantColor) {
            Activate(unit);
            glTexEnvfv(GL_TEXTURE_ENV, GL_TEXTURE_ENV_COLOR, &stage.constantColor.r);
            state.constantColor = stage.constantColor;
        }
        if (stage.mipBias != state.mipBias) {
            Activate(unit);
            glTexEnvf(GL_TEXTURE_FILTER_CONTROL, GL_TEXTURE_LOD_BIAS, stage.mipBias);
            state.mipBias = stage.mipBias;
        }
    }
    for (uint32_t unused = m_Enabled >> count << count; unused; unused &= unused - 1) {
        Activate(std::countr_zero(unused));
        glDisable(GL_TEXTURE_2D);
    }
    m_Enabled &= (1u << count) - 1;
}

void TextureUnits::LoadMatricesOf(const Matrix4x4f& view, const Matrix4x4f& world) {
    glMatrixMode(GL_TEXTURE);
    const uint32_t units = (m_ChangedMatrices | m_FollowingObject) & m_Enabled;
    for (uint32_t left = units; left; left &= left - 1) {
        const int unit = std::countr_zero(left);
        const Unit& state = m_Units[unit];
        Activate(unit);
        if (state.texGen == kTexGenSphereMap)
            glLoadMatrixf((state.matrix * SphereMapMatrix(view * world)).m);
        else if (state.texGen == kTexGenEyeLinear)
            glLoadMatrixf((state.matrix * view * world).m);
        else
            glLoadMatrixf(state.matrix.m);
    }
    m_ChangedMatrices &= ~units;
    glMatrixMode(GL_MODELVIEW);
}

} // namespace Nuvak
