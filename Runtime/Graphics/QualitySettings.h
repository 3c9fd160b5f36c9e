#pragma once

#include "Runtime/BaseClasses/GameManager.h"

#include <array>

namespace Nuvak {

// Projects carry these for other devices. This one draws no shadows.
enum ShadowMode : int { kShadowsNone, kShadowsHard, kShadowsSoft };
enum ShadowResolution : int {
    kShadowResolutionFromQuality = -1, ///< for lights
    kShadowResolutionLow,
    kShadowResolutionMedium,
    kShadowResolutionHigh,
    kShadowResolutionVeryHigh,
};

/// What a quality level shows, and so costs. Lights and shadows are kept for projects that carry them; this renderer
/// has no use for them.
struct QualitySetting {
    int pixelLightCount;
    ShadowMode shadows;
    ShadowResolution shadowResolution;
    int shadowProjection;
    int shadowCascades;
    float shadowDistance;
    int blendWeights;        ///< bones that move a vertex: 1, 2 or 4
    int textureQuality;      ///< how many of the largest levels of textures are left out
    int anisotropicTextures; ///< an AnisotropicFiltering
    int antiAliasing;        ///< samples of a pixel: 0, 2, 4 or 8; the window has 4 at most
    int vSyncCount;
    bool softParticles;
    bool softVegetation;

    template <class TransferFunction> void Transfer(TransferFunction& transfer);
    /// Brings every value into its range.
    void CheckConsistency();
};

/// Six levels, from "Fastest" to "Fantastic", and the one that the player has chosen, which the preferences remember.
class QualitySettings : public GlobalGameManager {
    DECLARE_CLASS(QualitySettings, GlobalGameManager)
public:
    static constexpr int kLevelCount = 6;

    QualitySettings();

    void Awake(AwakeMode mode) override;
    void CheckConsistency() override;

    /// Starts with the level for desktops. Without a graphics card it is the one for phones.
    void UseGraphicsCard() { TakeFirstLevel(m_DesktopLevel); }

    const QualitySetting& GetCurrent() const { return m_Levels[static_cast<size_t>(m_CurrentLevel)]; }
    int GetCurrentLevel() const { return m_CurrentLevel; }
    /// The player's choice from now on. Beyond the first or last level, that one is meant.
    void SetCurrentLevel(int level);
    /// The same for a while: the player's choice stays as it is.
    void ShowLevel(int level);
    static void IncreaseLevel();
    static void DecreaseLevel();

private:
    /// Unless the player has chosen another.
    void TakeFirstLevel(int level);
    /// Textures follow, with or without a device.
    void ApplyCurrentLevel() const;

    std::array<QualitySetting, kLevelCount> m_Levels;
    int m_DesktopLevel = 3, m_WebPlayerLevel = 3, m_PhoneLevel = 2; // the first one on each kind of machine
    int m_CurrentLevel = m_PhoneLevel;
};

} // namespace Nuvak
