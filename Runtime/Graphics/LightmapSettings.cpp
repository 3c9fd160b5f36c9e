#include "Runtime/Graphics/LightmapSettings.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

namespace Nuvak {

void LightmapSettings::Awake(AwakeMode mode) {
    Super::Awake(mode);
    FindTextures();
}

void LightmapSettings::FindTextures() {
    const auto sample = [](Texture2D* texture) { return texture ? texture->GetSampledTexture() : nullptr; };
    m_Sampled.clear();
    for (const LightmapData& data : m_Lightmaps)
        m_Sampled.push_back({sample(data.m_Lightmap), sample(data.m_IndirectLightmap)});
}

LightmapSettings::SampledLightmap LightmapSettings::GetSampledLightmap(int index) const {
    return index >= 0 && index < static_cast<int>(m_Sampled.size()) ? m_Sampled[index] : SampledLightmap();
}

void LightmapSettings::AppendLightmaps(std::span<const LightmapData> lightmaps) {
    const int room = std::max(kMaxLightmaps - static_cast<int>(m_Lightmaps.size()), 0);
    const int count = static_cast<int>(lightmaps.size());
    if (count > room)
        ReportMessage(
            FormatString("Can't append %i lightmaps, since that would exceed the %i lightmaps limit. Appending "
                         "only %i lightmaps. Objects that use lightmaps past that limit won't get proper "
                         "lightmaps.",
                         count, kMaxLightmaps, room),
            kLogError, GetInstanceID());
    const auto fitting = lightmaps.first(std::min(count, room));
    m_Lightmaps.insert(m_Lightmaps.end(), fitting.begin(), fitting.end());
    FindTextures();
}

template <class TransferFunction> void LightmapSettings::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Lightmaps, "m_Lightmaps");
    transfer.Transfer(m_LightmapsMode, "m_LightmapsMode");
    transfer.Transfer(m_UseDualLightmapsInForward, "m_UseDualLightmapsInForward");
    transfer.Align();
}

IMPLEMENT_CLASS(LightmapSettings)

} // namespace Nuvak
