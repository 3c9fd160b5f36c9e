#include "Runtime/Settings/ScreenManager.h"

#include "Platform/PlayerPrefs.h"

#include <algorithm>

namespace {

constexpr const char* kWidthKey = "Screenmanager Resolution Width";
constexpr const char* kHeightKey = "Screenmanager Resolution Height";
constexpr const char* kFullScreenKey = "Screenmanager Is Fullscreen mode";

} // namespace

void ScreenManager::SetSize(int width, int height) {
    m_Width = width;
    m_Height = height;
    PlayerPrefs::SetInt(kWidthKey, width);
    PlayerPrefs::SetInt(kHeightKey, height);
    PlayerPrefs::SetInt(kFullScreenKey, false);
}

void ScreenManager::RestoreSize(int width, int height) {
    const auto restore = [](const char* key, int size) { return std::clamp(PlayerPrefs::GetInt(key, size), 64, 8192); };
    m_Width = restore(kWidthKey, width);
    m_Height = restore(kHeightKey, height);
}

ScreenManager& GetScreenManager() {
    static ScreenManager screen;
    return screen;
}
