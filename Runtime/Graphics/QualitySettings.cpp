#include "Runtime/Graphics/QualitySettings.h"

#include "Platform/PlayerPrefs.h"
#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Graphics/Texture.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace Nuvak {

namespace {

constexpr const char* kLevelKey = "NuvakGraphicsQuality";

constexpr std::array<const char*, QualitySettings::kLevelCount> kLevelNames = {"Fastest", "Fast",      "Simple",
                                                                               "Good",    "Beautiful", "Fantastic"};

// clang-format off
constexpr std::array<QualitySetting, QualitySettings::kLevelCount> kDefaultLevels = {{
    // lights, shadows: mode, resolution, projection, cascades, distance; bones, textures, anisotropy, samples, sync, soft
    {0, kShadowsNone, kShadowResolutionLow,    1, 1,  15, 1, 1, 0, 0, 0, false, false},
    {0, kShadowsNone, kShadowResolutionLow,    1, 1,  20, 2, 0, 0, 0, 0, false, false},
    {1, kShadowsHard, kShadowResolutionLow,    1, 1,  20, 2, 0, 1, 0, 0, false, false},
    {2, kShadowsSoft, kShadowResolutionMedium, 1, 2,  40, 2, 0, 1, 0, 1, false, true},
    {3, kShadowsSoft, kShadowResolutionHigh,   1, 2,  70, 4, 0, 2, 2, 1, true,  true},
    {4, kShadowsSoft, kShadowResolutionHigh,   1, 4, 150, 4, 0, 2, 2, 1, true,  true},
}};
// clang-format on

/// The greatest of the powers of two up to `highest` that a value reaches.
int FloorToPowerOfTwo(int value, int highest) {
    return static_cast<int>(std::bit_floor(static_cast<unsigned>(std::clamp(value, 1, highest))));
}

} // namespace

void QualitySetting::CheckConsistency() {
    pixelLightCount = std::max(pixelLightCount, 0);
    shadows = std::clamp(shadows, kShadowsNone, kShadowsSoft);
    shadowResolution = std::clamp(shadowResolution, kShadowResolutionLow, kShadowResolutionVeryHigh);
    shadowProjection = std::clamp(shadowProjection, 0, 1);
    shadowCascades = FloorToPowerOfTwo(shadowCascades, 4);
    shadowDistance = std::max(shadowDistance, 0.0f);
    blendWeights = FloorToPowerOfTwo(blendWeights, 4);
    textureQuality = std::clamp(textureQuality, 0, 3);
    anisotropicTextures = std::clamp<int>(anisotropicTextures, kAnisotropicDisable, kAnisotropicForceEnable);
    antiAliasing = antiAliasing < 2 ? 0 : FloorToPowerOfTwo(antiAliasing, 8);
    vSyncCount = std::clamp(vSyncCount, 0, 2);
}

QualitySettings::QualitySettings() : m_Levels(kDefaultLevels) {}

void QualitySettings::Awake(AwakeMode mode) {
    Super::Awake(mode);
    TakeFirstLevel(m_CurrentLevel);
}

void QualitySettings::TakeFirstLevel(int level) {
    m_CurrentLevel = std::clamp(PlayerPrefs::GetInt(kLevelKey, level), 0, kLevelCount - 1);
    ApplyCurrentLevel();
}

void QualitySettings::CheckConsistency() {
    Super::CheckConsistency();
    for (QualitySetting& level : m_Levels) level.CheckConsistency();
    m_CurrentLevel = std::clamp(m_CurrentLevel, 0, kLevelCount - 1);
}

void QualitySettings::SetCurrentLevel(int level) {
    const int before = m_CurrentLevel;
    ShowLevel(level);
    if (m_CurrentLevel != before) PlayerPrefs::SetInt(kLevelKey, m_CurrentLevel);
}

void QualitySettings::ShowLevel(int level) {
    level = std::clamp(level, 0, kLevelCount - 1);
    if (std::exchange(m_CurrentLevel, level) != level) ApplyCurrentLevel();
}

void QualitySettings::IncreaseLevel() {
    QualitySettings& settings = *GetManager<QualitySettings>();
    settings.SetCurrentLevel(settings.m_CurrentLevel + 1);
}

void QualitySettings::DecreaseLevel() {
    QualitySettings& settings = *GetManager<QualitySettings>();
    settings.SetCurrentLevel(settings.m_CurrentLevel - 1);
}

void QualitySettings::ApplyCurrentLevel() const {
    Texture::SetAnisotropicFilteringMode(static_cast<AnisotropicFiltering>(GetCurrent().anisotropicTextures));
    Texture::SetMipSkipLevel(GetCurrent().textureQuality);
}

template <class TransferFunction> void QualitySetting::Transfer(TransferFunction& transfer) {
    transfer.Transfer(pixelLightCount, "pixelLightCount");
    transfer.Transfer(shadows, "shadows");
    transfer.Transfer(shadowResolution, "shadowResolution");
    transfer.Transfer(shadowProjection, "shadowProjection");
    transfer.Transfer(shadowCascades, "shadowCascades");
    transfer.Transfer(shadowDistance, "shadowDistance");
    transfer.Transfer(blendWeights, "blendWeights");
    transfer.Transfer(textureQuality, "textureQuality");
    TransferMode<AnisotropicFiltering>(transfer, anisotropicTextures, "anisotropicTextures");
    transfer.Transfer(antiAliasing, "antiAliasing");
    transfer.Transfer(softParticles, "softParticles");
    transfer.Transfer(softVegetation, "softVegetation");
    transfer.Align();
    transfer.Transfer(vSyncCount, "vSyncCount");
    transfer.Align();
}

template <class TransferFunction> void QualitySettings::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_DesktopLevel, "m_DefaultStandaloneQuality");
    transfer.Transfer(m_WebPlayerLevel, "m_DefaultWebPlayerQuality");
    transfer.Transfer(m_PhoneLevel, "m_DefaultMobileQuality");
    transfer.Transfer(m_CurrentLevel, "m_EditorQuality");
    if constexpr (TransferFunction::kIsReading) m_CurrentLevel = m_PhoneLevel;
    for (size_t i = 0; i < m_Levels.size(); ++i) transfer.Transfer(m_Levels[i], kLevelNames[i]);
}

IMPLEMENT_CLASS(QualitySettings)

} // namespace Nuvak
