#include "Runtime/Shaders/Pass.h"

#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Graphics/BuiltinTextures.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <array>
#include <utility>

namespace Nuvak {

namespace Lumora {
namespace {

LightMode FindLightMode(const ShaderTags& tags, LightMode untagged) {
    constexpr const char* kNames[] = {"Always",     "Vertex",      "VertexLM",     "VertexLMRGBM", "ForwardBase",
                                      "ForwardAdd", "PrepassBase", "PrepassFinal", "ShadowCaster", "ShadowCollector"};
    const std::string* const value = tags.Find("LightMode");
    if (!value) return untagged;
    const auto name = std::ranges::find_if(kNames, [&](const char* name) { return CompareNoCase(name, *value) == 0; });
    if (name != std::end(kNames)) return static_cast<LightMode>(name - kNames);
    ReportMessage("Invalid lightMode: " + *value);
    return kAlways;
}

bool HasOption(const ShaderTags& tags, const char* option) {
    const std::string* const options = tags.Find("RequireOptions");
    return options && ToUpperCopy(*options).find(option) != std::string::npos;
}

/// The device has one blend function for colour and alpha, and doesn't take every factor on both sides.
const char* FindObstacle(const BlendStateDesc& blend) {
    if (blend.sourceColor == kBlendSourceColor || blend.sourceColor == kBlendOneMinusSourceColor)
        return "'Blend' can't begin with SrcColor or OneMinusSrcColor";
    if (blend.destinationColor == kBlendDestinationColor || blend.destinationColor == kBlendOneMinusDestinationColor)
        return "'Blend' can't end with DstColor or OneMinusDstColor";
    if (blend.sourceAlpha != blend.sourceColor || blend.destinationAlpha != blend.destinationColor)
        return "'Blend' can't have other factors for alpha";
    return nullptr;
}

/// What a pass reads from each vertex: the channels that its text binds, or what its state and textures need.
VertexChannelBindings FindChannels(const ParserPass& pass, const PropertySheet& defaults) {
    VertexChannelBindings channels = pass.state.channels;
    int textureChannel = channels.GetChannel(kInputTexCoord);
    channels.Unbind(kInputTexCoord);
    if (pass.state.channels.GetInputMask() == 0) {
        textureChannel = kChannelTexCoord0;
        channels.Bind(kChannelVertex, kInputVertex);
        if (pass.state.lighting) channels.Bind(kChannelNormal, kInputNormal);
        if (pass.state.colorMaterial != kColorMaterialDisabled) channels.Bind(kChannelColor, kInputColor);
    }

    const int stageCount = std::min(static_cast<int>(pass.stages.size()), kMaxTextureUnits);
    for (int i = 0; i < stageCount; ++i) {
        const TexEnv* const environment = defaults.textures.Find(pass.stages[i].texture);
        const TexGenMode texGen = environment ? environment->texGen : kTexGenDisabled;
        if (texGen == kTexGenDisabled)
            channels.Bind(textureChannel, kInputTexCoord0 + i);
        else if (texGen != kTexGenObjectLinear && texGen != kTexGenEyeLinear)
            channels.Bind(kChannelNormal, kInputNormal);
    }
    return channels;
}

float Resolve(const FloatRef& number, const PropertySheet& sheet) {
    return number.property.IsSet() ? sheet.LookUpFloat(number.property) : number.value;
}

ColorRGBAf Resolve(const VectorRef& color, const PropertySheet& sheet) {
    if (color.property.IsSet()) return ToColor(sheet.LookUpVector(color.property));
    const auto& [r, g, b, a] = color.components;
    return {Resolve(r, sheet), Resolve(g, sheet), Resolve(b, sheet), Resolve(a, sheet)};
}

} // namespace

std::optional<ShaderError> FindObstacle(const ParserPass& pass, const PropertySheet& defaults) {
    const auto obstacle = [](int line, std::string message) { return ShaderError{line, std::move(message), true}; };
    if (pass.hasPrograms) return obstacle(pass.line, "GPU programs can't run on this device");
    if (const char* const message = FindObstacle(pass.state.blend)) return obstacle(pass.state.blendLine, message);
    for (const PassStage& stage : pass.stages) {
        const TexEnv* const environment = defaults.textures.Find(stage.texture);
        if (environment && !IsTextureDimensionSupported(environment->GetDeclaredDimension()))
            return obstacle(stage.line, "'" + stage.texture.GetName() + "' can't be a cube or a volume");
        const TextureStage combiner = {.color = stage.color, .alpha = stage.alpha};
        if (!GfxDevice::SupportsTextureCombiners({&combiner, 1}))
            return obstacle(stage.line, "'combine' can't both multiply and add");
    }
    const auto most = static_cast<size_t>(gGraphicsCaps.maxTextureUnits);
    if (pass.stages.size() <= most) return std::nullopt;
    return obstacle(pass.stages[most].line, FormatString("A pass can't have more than %zu textures", most));
}

Pass::Pass(std::string name, ShaderTags tags, LightMode untagged)
    : m_Name(std::move(name)), m_Tags(std::move(tags)), m_LightMode(FindLightMode(m_Tags, untagged)),
      m_RequiresSoftVegetation(HasOption(m_Tags, "SOFTVEGETATION")) {}

DrawPass::DrawPass(const ParserPass& parsed, const PropertySheet& defaults, bool isSupported)
    : Pass(parsed.state.name, parsed.state.tags, parsed.state.lighting ? kVertex : kAlways), m_State(parsed.state),
      m_Stages(parsed.stages), m_Channels(FindChannels(parsed, defaults)),
      m_BlendState(GfxDevice::CreateBlendState(m_State.blend)),
      m_DepthState(GfxDevice::CreateDepthState(m_State.depth)),
      m_RasterState(GfxDevice::CreateRasterState(m_State.raster)), m_IsSupported(isSupported) {}

const VertexChannelBindings* DrawPass::ApplyPass(const PropertySheet& sheet) const {
    GfxDevice& device = GetGfxDevice();
    ApplyFog(sheet);
    ApplyLighting(sheet);
    device.SetColor(Resolve(m_State.color, sheet));
    device.SetBlendState(m_BlendState, Resolve(m_State.alphaReference, sheet));
    device.SetDepthState(m_DepthState);
    device.SetRasterState(m_RasterState);
    ApplyTextures(sheet);
    return &m_Channels;
}

void DrawPass::ApplyFog(const PropertySheet& sheet) const {
    const int mode = m_State.fogMode == kFogGlobal ? GetGlobalShaderValues().fogMode : m_State.fogMode;
    if (mode == kFogDisabled) return GetGfxDevice().DisableFog();
    GetGfxDevice().EnableFog({.mode = static_cast<FogMode>(mode),
                              .color = Resolve(m_State.fogColor, sheet),
                              .start = Resolve(m_State.fogStart, sheet),
                              .end = Resolve(m_State.fogEnd, sheet),
                              .density = Resolve(m_State.fogDensity, sheet)});
}

void DrawPass::ApplyLighting(const PropertySheet& sheet) const {
    GetGfxDevice().SetLightingAndColorMaterial(m_State.lighting, m_State.colorMaterial);
    if (!m_State.lighting) return;
    GetGfxDevice().SetMaterial({.ambient = Resolve(m_State.ambient, sheet),
                                .diffuse = Resolve(m_State.diffuse, sheet),
                                .specular = Resolve(m_State.specular, sheet),
                                .emission = Resolve(m_State.emission, sheet),
                                .shininess = Resolve(m_State.shininess, sheet)});
}

void DrawPass::ApplyTextures(const PropertySheet& sheet) const {
    std::array<TextureStage, kMaxTextureUnits> stages;
    for (size_t i = 0; i < m_Stages.size(); ++i) {
        const PassStage& source = m_Stages[i];
        const TexEnv& environment = sheet.LookUpTexture(source.texture);
        const FastPropertyName matrix = source.matrix.IsSet() ? source.matrix : environment.matrixProperty;

        TextureStage& stage = stages[i];
        stage.color = source.color;
        stage.alpha = source.alpha;
        stage.hasConstantColor = source.constantColor.has_value();
        if (source.constantColor) stage.constantColor = Resolve(*source.constantColor, sheet);
        stage.texGen = environment.texGen;
        stage.matrix = matrix.IsSet() ? &sheet.LookUpMatrix(matrix) : environment.GetMatrix();
        const SampledTexture* const texture = environment.GetTexture();
        stage.textureID = texture ? texture->id : GetBuiltinDefaultTextureID(kTextureDimensionAny);
        stage.mipBias = texture ? texture->mipBias : 0;
    }
    GetGfxDevice().SetTextureCombiners(std::span(stages).first(m_Stages.size()));
}

} // namespace Lumora

} // namespace Nuvak
