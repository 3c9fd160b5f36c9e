#include "Runtime/Settings/ScreenManager.h"

#include "Platform/PlayerPrefs.h"

void ScreenManager::SetSize(int width, int height) {
    m_Width = width;
    m_Height = height;
    PlayerPrefs::SetInt("Screenmanager Resolution Width", width);
    PlayerPrefs::SetInt("Screenmanager Resolution Height", height);
}

ScreenManager& GetScreenManager() {
    static ScreenManager screen;
    return screen;
}
