#include "Runtime/Settings/ScreenManager.h"

#include "Platform/PlayerPrefs.h"
#include "Runtime/Utilities/PerPlayer.h"

#include <algorithm>

namespace Nuvak {

namespace {

constexpr const char* kWidthKey = "Screenmanager Resolution Width";
constexpr const char* kHeightKey = "Screenmanager Resolution Height";
constexpr const char* kFullScreenKey = "Screenmanager Is Fullscreen mode";

} // namespace

void ScreenManager::SetLeastSize(int width, int height) {
    m_LeastWidth = width;
    m_LeastHeight = height;
    ChooseScale();
}

void ScreenManager::ChooseScale() {
    const bool isKnown = m_LeastWidth > 1 && m_LeastHeight > 1;
    m_Scale = isKnown ? std::clamp(std::min(m_Width / m_LeastWidth, m_Height / m_LeastHeight), 1, kLargestScale) : 1;
}

void ScreenManager::SetSize(int width, int height) {
    if (width == m_Width && height == m_Height) return;
    m_Width = width;
    m_Height = height;
    ChooseScale();
    PlayerPrefs::SetInt(kWidthKey, width);
    PlayerPrefs::SetInt(kHeightKey, height);
    PlayerPrefs::SetInt(kFullScreenKey, false);
}

void ScreenManager::RestoreSize(int width, int height) {
    const auto restore = [](const char* key, int size) { return std::clamp(PlayerPrefs::GetInt(key, size), 64, 8192); };
    m_Width = restore(kWidthKey, width);
    m_Height = restore(kHeightKey, height);
    ChooseScale();
}

ScreenManager& GetScreenManager() {
    static PerPlayer<ScreenManager> screen;
    return *screen;
}

} // namespace Nuvak
