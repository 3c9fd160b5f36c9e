#include "Runtime/GfxDevice/VertexChannelBindings.h"

namespace Nuvak {

namespace {

constexpr bool IsNaturalPair(int channel, int input) {
    constexpr std::array<int, kVertexChannelCount> kNaturalInputs = {
        kInputVertex, kInputNormal, kInputColor, kInputTexCoord0, kInputTexCoord0 + 1, kInputTexCoord0 + 2};
    return channel >= 0 && kNaturalInputs[channel] == input;
}

} // namespace

bool VertexChannelBindings::IsValid(int channel, int input) {
    if (input >= kInputAttribute0 && input <= kInputAttribute15) return true;
    if (input >= kInputTexCoord && input <= kInputTexCoord7) return channel >= kChannelTexCoord0;
    return IsNaturalPair(channel, input);
}

void VertexChannelBindings::Bind(int channel, int input) {
    if (channel < 0) return;
    m_Channels[input] = static_cast<int8_t>(channel);
    m_InputMask |= 1u << input;
    m_ChannelMask |= 1u << channel;
    m_Natural &= IsNaturalPair(channel, input);
}

void VertexChannelBindings::Unbind(int input) {
    m_Channels[input] = -1;
    m_InputMask &= ~(1u << input);
    m_Natural = true;
    for (int bound = 0; bound < kShaderInputCount; ++bound)
        if (m_Channels[bound] >= 0) m_Natural &= IsNaturalPair(m_Channels[bound], bound);
}

void VertexChannelBindings::MergeFrom(const VertexChannelBindings& other) {
    for (int input = 0; input < kShaderInputCount; ++input)
        if (other.m_Channels[input] >= 0) Bind(other.m_Channels[input], input);
}

} // namespace Nuvak
