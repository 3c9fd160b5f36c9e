#include "Runtime/Graphics/QualitySettings.h"

#include "Platform/PlayerPrefs.h"
#include "Runtime/BaseClasses/TransferUtility.h"

#include <gtest/gtest.h>

using namespace Nuvak;

TEST(QualitySettings, RemembersTheChosenLevel) {
    const auto chosenLevel = [] {
        QualitySettings settings;
        settings.Awake(kAwakeLoaded);
        return settings.GetCurrentLevel();
    };
    EXPECT_EQ(chosenLevel(), 2);
    QualitySettings settings;
    settings.UseGraphicsCard();
    EXPECT_EQ(settings.GetCurrentLevel(), 3);
    EXPECT_EQ(chosenLevel(), 2);
    settings.SetCurrentLevel(2);
    settings.SetCurrentLevel(settings.GetCurrentLevel() + 1);
    EXPECT_EQ(settings.GetCurrent().antiAliasing, 0);
    EXPECT_EQ(chosenLevel(), 3);
    settings.ShowLevel(1);
    EXPECT_EQ(settings.GetCurrentLevel(), 1);
    EXPECT_EQ(chosenLevel(), 3);
    settings.SetCurrentLevel(99);
    EXPECT_EQ(chosenLevel(), 5);
    settings.UseGraphicsCard();
    EXPECT_EQ(settings.GetCurrentLevel(), 5);
    PlayerPrefs::SetInt("NuvakGraphicsQuality", -7);
    EXPECT_EQ(chosenLevel(), 0);
    PlayerPrefs::SetInt("NuvakGraphicsQuality", 2);
}

TEST(QualitySettings, KeepsTheFirstLevelsThatAFileNames) {
    QualitySettings settings;
    std::vector<std::byte> bytes = WriteObjectToBuffer(settings);
    for (size_t i = 0; const int level : {4, 1, 0, 3}) bytes[i++ * sizeof(int)] = std::byte(level);
    ReadObjectFromBuffer(settings, bytes);
    EXPECT_EQ(settings.GetCurrentLevel(), 0);
    settings.SetCurrentLevel(2);
    bytes[3 * sizeof(int)] = std::byte(2); // the one that changes
    EXPECT_EQ(WriteObjectToBuffer(settings), bytes);
    PlayerPrefs::SetInt("NuvakGraphicsQuality", 2);
}

TEST(QualitySettings, RepairsWhatAFileHasWrong) {
    struct Case {
        int QualitySetting::*field;
        int stored, expected;
    };
    for (const auto& [field, stored, expected] : {
             Case{&QualitySetting::antiAliasing, 3, 2},
             Case{&QualitySetting::antiAliasing, 5, 4},
             Case{&QualitySetting::antiAliasing, 9, 8},
             Case{&QualitySetting::antiAliasing, 1, 0},
             Case{&QualitySetting::shadowCascades, 3, 2},
             Case{&QualitySetting::blendWeights, 0, 1},
             Case{&QualitySetting::textureQuality, 4, 3},
         }) {
        QualitySetting setting = {};
        setting.*field = stored;
        setting.CheckConsistency();
        EXPECT_EQ(setting.*field, expected) << "from " << stored;
    }
}
