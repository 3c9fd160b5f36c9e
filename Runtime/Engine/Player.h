// The running game: everything between its window and its scripts, from start-up to shutdown.
#pragma once

#include "Platform/DesktopEvents.h"
#include "Platform/Events.h"
#include "Platform/HttpClient.h"
#include "Platform/SystemServices.h"
#include "Platform/Window.h"
#include "Runtime/GUI/GUIManager.h"
#include "Runtime/Input/KeyboardInput.h"
#include "Runtime/Input/TouchMouse.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Loading/PreloadManager.h"
#include "Runtime/Settings/ScreenManager.h"
#include "Runtime/Utilities/JobScheduler.h"
#include "Runtime/Web/DownloadCache.h"

#include <memory>
#include <optional>
#include <string>

namespace Nuvak {

class Player {
public:
    /// Starts the game whose data lie in a folder. Throws std::runtime_error with the reason when it can't.
    static std::unique_ptr<Player> Start(const std::string& dataPath);
    /// Scripts hear of the end before it comes.
    ~Player();

    /// Shows the last frame, waits for the next one's time, takes what has happened and runs it, unless the game is
    /// paused. False once the game is over.
    bool RunFrame();

    /// For events that don't come from the desktop.
    EventQueue& GetEvents() { return m_Events; }
    Window& GetWindow() { return *m_Window; }

private:
    Player();

    void LoadSettings(const std::string& dataPath);
    void OpenFirstWindow();
    bool OpenWindow();
    void LoadFirstLevel();
    void ShowIcon();

    void TakeEvents();
    void Handle(const TouchEvent& event);
    void Handle(const HoverEvent& event);
    void Handle(const MouseWayEvent& event);
    void Handle(const WheelEvent& event);
    void Handle(const KeyEvent& event);
    void Handle(const TextEvent& event);
    void Handle(const CompositionEvent& event);
    void Handle(const AccelerationEvent& event);
    void Handle(const TurnEvent& event);
    void Handle(const WindowSizeEvent& event);
    void Handle(const ExposeEvent& event);
    void Handle(const PauseEvent& event);
    void Handle(const ResumeEvent& event);
    void Handle(const QuitEvent& event);
    void FollowOrientation();
    bool FollowSampleCount();

    PersistentManager m_PersistentManager;
    PreloadManager m_PreloadManager;
    DownloadCache m_DownloadCache;
    HttpClient m_HttpClient;
    JobScheduler m_Jobs{GetProcessorCount() - 1};
    std::unique_ptr<Window> m_Window;
    int m_Samples = 0; // that it was opened for
    std::optional<DesktopEvents> m_DesktopEvents;
    EventQueue m_Events;
    TouchMouse m_TouchMouse;
    KeyboardInput m_Keyboard;
    GUIManager m_GUI;
    ScreenOrientation m_FollowedOrientation = kScreenOrientationUnknown;
    bool m_HasNewPicture = false; // drawn and not yet shown
    bool m_IsPictureLost = false;
    bool m_IsClosed = false;   // by the user, which no script can cancel
    bool m_IsUserAway = false; // coming back ends only the pause that leaving began
};

} // namespace Nuvak
