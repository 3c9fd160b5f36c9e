// A pass is one way of drawing an object. Subshaders share passes, with those of other shaders too, so a pass never
// changes: what differs between materials comes with the property sheet.
#pragma once

#include "Runtime/Shaders/PropertySheet.h"
#include "Runtime/Shaders/ShaderParser.h"

#include <string>

namespace Nuvak {

namespace Lumora {

/// When a pass is drawn. The names in shader texts are those without the k.
enum LightMode {
    kAlways,
    kVertex,       ///< lit by the lights of the scene
    kVertexLM,     ///< for objects with a lightmap
    kVertexLMRGBM, ///< for objects with a lightmap of that encoding, which this device can't decode
    kForwardBase,
    kForwardAdd,
    kPrepassBase,
    kPrepassFinal,
    kShadowCaster,
    kShadowCollector,
};

class Pass {
public:
    virtual ~Pass() = default;
    Pass(const Pass&) = delete;
    Pass& operator=(const Pass&) = delete;

    const std::string& GetName() const { return m_Name; }
    const ShaderTags& GetTags() const { return m_Tags; }
    LightMode GetLightMode() const { return m_LightMode; }
    bool IsShadowPass() const { return m_LightMode == kShadowCaster || m_LightMode == kShadowCollector; }
    /// Whether it's only drawn while the quality settings ask for soft vegetation.
    bool RequiresSoftVegetation() const { return m_RequiresSoftVegetation; }

    /// Whether lights make a difference to it.
    virtual bool IsLit() const { return false; }
    /// Whether this device can run it.
    virtual bool IsSupported() const = 0;
    /// Makes the device ready to draw with it. The vertex channels to draw with, null when there is nothing to draw.
    virtual const VertexChannelBindings* ApplyPass(const PropertySheet& sheet) const = 0;

protected:
    Pass(std::string name, ShaderTags tags, LightMode untagged);

private:
    std::string m_Name;
    ShaderTags m_Tags;
    LightMode m_LightMode;
    bool m_RequiresSoftVegetation;
};

/// What this device can't do for a pass, as a warning; none when the pass runs.
std::optional<ShaderError> FindObstacle(const ParserPass& pass, const PropertySheet& defaults);

/// Draws with fixed state, properties and textures.
class DrawPass : public Pass {
public:
    /// `defaults` are the first values of the shader that the pass is written in.
    DrawPass(const ParserPass& parsed, const PropertySheet& defaults, bool isSupported);

    bool IsLit() const override { return m_State.lighting; }
    bool IsSupported() const override { return m_IsSupported; }
    const VertexChannelBindings* ApplyPass(const PropertySheet& sheet) const override;

private:
    void ApplyFog(const PropertySheet& sheet) const;
    void ApplyLighting(const PropertySheet& sheet) const;
    void ApplyTextures(const PropertySheet& sheet) const;

    PassState m_State;
    std::vector<PassStage> m_Stages;
    VertexChannelBindings m_Channels;
    const BlendState* m_BlendState;
    const DepthState* m_DepthState;
    const RasterState* m_RasterState;
    bool m_IsSupported;
};

} // namespace Lumora

} // namespace Nuvak
