// Which vertex channel feeds which input of the pipeline. A pass says so, and every draw takes it.
#pragma once

#include "Runtime/GfxDevice/VertexChannels.h"

namespace Nuvak {

/// What the pipeline can read for each vertex.
enum ShaderInput {
    kInputVertex = 1,
    kInputColor = 2,
    kInputNormal = 3,
    /// The coordinates of every texture stage that generates none. A pass spreads it over the units before it draws.
    kInputTexCoord = 4,
    kInputTexCoord0 = 5, ///< texture unit 0. Units 1 to 7 follow
    kInputTexCoord7 = 12,
    kInputAttribute0 = 13, ///< generic attributes of vertex programs, which this device doesn't run
    kInputAttribute15 = 28,
    kShaderInputCount,
};

class VertexChannelBindings {
public:
    /// Whether a shader may ask for this pair.
    static bool IsValid(int channel, int input);

    void Bind(int channel, int input);
    /// The channel still counts as used, since the mesh may have been asked for it already.
    void Unbind(int input);
    /// Adds the bindings of another set, which win.
    void MergeFrom(const VertexChannelBindings& other);

    /// The channel bound to an input, -1 for none.
    int GetChannel(int input) const { return m_Channels[input]; }
    /// One bit for each bound input.
    uint32_t GetInputMask() const { return m_InputMask; }
    /// One bit for each channel that a mesh has to supply.
    uint32_t GetChannelMask() const { return m_ChannelMask; }
    /// Whether every channel feeds the input made for it: texture coordinates 0 and 1 and the tangent the texture units
    /// 0 to 2, and the others the input of their name. Then the channel mask alone says everything.
    bool IsNatural() const { return m_Natural; }

    bool operator==(const VertexChannelBindings& other) const {
        return m_InputMask == other.m_InputMask && m_ChannelMask == other.m_ChannelMask &&
               ((m_Natural && other.m_Natural) || m_Channels == other.m_Channels);
    }

private:
    std::array<int8_t, kShaderInputCount> m_Channels = [] {
        std::array<int8_t, kShaderInputCount> none;
        none.fill(-1);
        return none;
    }();
    bool m_Natural = true;
    uint32_t m_InputMask = 0;
    uint32_t m_ChannelMask = 0;
};

} // namespace Nuvak
