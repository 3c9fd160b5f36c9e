#include "Runtime/Graphics/TextureSettings.h"

#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>

namespace Nuvak {

static int s_UserMinAniso = 1;
static int s_UserMaxAniso = 16;

void GLTextureSettings::CheckConsistency() {
    m_FilterMode = std::clamp(m_FilterMode, kFilterPoint, kFilterTrilinear);
    m_WrapMode = std::clamp(m_WrapMode, kWrapRepeat, kWrapClamp);
}

void GLTextureSettings::Apply(int textureID, bool hasMipMap) const {
    GetGfxDevice().SetTextureParams(textureID, m_FilterMode, m_WrapMode, GetAnisotropy(hasMipMap), hasMipMap);
}

int GLTextureSettings::GetAnisotropy(bool hasMipMap) const {
    if (m_Aniso == 0 || m_FilterMode == kFilterPoint) return 1;
    // What has no mip maps is mostly shown pixel by pixel, as letters are. Some drivers would blur it.
    const int minimum = hasMipMap ? s_UserMinAniso : 1;
    return m_Aniso < minimum ? minimum : std::min(m_Aniso, s_UserMaxAniso);
}

void GLTextureSettings::SetUserAnisoLimits(int minimum, int maximum) {
    if (minimum < 1) ReportMessage("gUserMinAniso < 1");
    if (maximum > 16) ReportMessage("gUserMaxAniso > 16");
    s_UserMinAniso = minimum;
    s_UserMaxAniso = maximum;
}

} // namespace Nuvak
